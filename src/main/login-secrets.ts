import type { Secrets } from '../shell/shell.ts';
import type { Hub } from './hub.ts';

/** The home page can reach only these secrets: access tokens, and the session at the casino's site. */
const LOGIN_SECRET = /^(ApiKey|VornCasinoSession|VornProfiles:[\w-]{1,40})$/;

export function installLoginSecrets(hub: Hub, secrets: Secrets): void {
  const checked = (name: string) => {
    if (!LOGIN_SECRET.test(name)) throw new Error('This is no secret of the login.');
    return name;
  };
  hub.answer('login-secret:read', (name) => secrets.read(checked(name)));
  hub.answer('login-secret:write', async ({ name, secret }) => {
    if (secret === null) await secrets.remove(checked(name));
    else await secrets.write(checked(name), secret);
    return true as const;
  });
}
