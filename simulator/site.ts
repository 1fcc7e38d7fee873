/*
 * Builds the HTML pages of the practice casino and answers the requests for them. The account is
 * found by the session cookie, then method and path choose the reply, whose body is set into a
 * common frame and given its status and headers. Nothing is stored here: who is signed in depends
 * on the cookie alone, and signing out only removes it from the browser.
 */
import type { Account } from './accounts.ts';
import type { Casino } from './casino.ts';
import type { Answer, SeenRequest } from './exchange.ts';

/**
 * Replaces each sign by its numeric character reference, so names and messages appear as text and
 * do not become elements.
 */
const asText = (text: string) => text.replace(/[&<>"]/g, (sign) => `&#${sign.charCodeAt(0)};`);

/**
 * The body is inserted as it is, so callers must pass names and other outside text through asText
 * first.
 */
const page = (body: string) => `<!DOCTYPE html>
<html lang="en">
<head>
<meta charset="utf-8">
<meta name="viewport" content="width=device-width">
<title>Practice casino</title>
<style>
body { margin: 0; min-height: 100vh; display: grid; place-items: center; background: #14202b; color: #dbe4ec;
  font: 16px/1.5 system-ui, sans-serif; }
main { width: min(420px, 90vw); padding: 32px; border-radius: 12px; background: #1f2f3d; }
h1 { margin: 0 0 16px; font-size: 22px; }
label { display: block; margin: 12px 0 4px; }
input, button { width: 100%; box-sizing: border-box; padding: 10px 12px; border-radius: 6px; font: inherit; }
input { border: 1px solid #47606f; background: #14202b; color: inherit; }
button { margin-top: 20px; border: 0; background: #1f7cf2; color: #fff; cursor: pointer; }
code { display: block; padding: 10px; border-radius: 6px; background: #14202b; overflow-wrap: anywhere; }
</style>
</head>
<body><main>${body}</main></body>
</html>
`;

/**
 * With an empty message the expression below gives an empty text, and the alert is left out.
 */
function signInPage(message = ''): string {
  return page(`<h1>Practice casino</h1>
<p>This casino runs on your own machine. Nothing here is worth money.</p>
<form method="post" action="/sign-in">
<label for="name">Name</label>
<input id="name" name="name" value="player" required autofocus>
${message && `<p role="alert">${asText(message)}</p>`}
<button id="signIn">Sign in</button>
</form>`);
}

function accountPage(account: Account): string {
  return page(`<h1>Signed in as <span id="userName">${asText(account.name)}</span></h1>
<p>Your API key:</p>
<code id="apiKey">${asText(account.token)}</code>
<form method="post" action="/sign-out"><button id="signOut">Sign out</button></form>`);
}

/**
 * The given headers come last and replace defaults of the same name. The page at "/" changes with
 * the cookie, so browsers must not store it.
 */
function html(status: number, body: string, headers: Answer['headers'] = {}): Answer {
  return {
    status,
    headers: { 'content-type': 'text/html; charset=utf-8', 'cache-control': 'no-store', ...headers },
    body,
  };
}

/** The casino sends this page instead of an answer if it does not trust the browser. */
export const wallPage = html(403, page('<h1>One moment</h1><p>The casino is checking your browser.</p>'));

/** Returns the page that a proxy in front of the casino sends with an error status. */
export function statusPage(status: number): Answer {
  return status === 403 ? wallPage : html(status, page(`<h1>Error ${status}</h1>`));
}

export function accountByCookie({ accounts }: Casino, { headers }: SeenRequest): Account | undefined {
  // The name must stand at the start or after a semicolon, so "mysession=x" does not match. From
  // "a=1; session=abc" it takes "abc".
  const session = /(?:^|;\s*)session=([^;]+)/.exec(headers.cookie ?? '')?.[1];
  return accounts.find((one) => one.session === session);
}

/** Answers requests for the casino's own pages: signing in and out, and the access token. */
export function answerPage(casino: Casino, request: SeenRequest): Answer {
  const { accounts } = casino;
  const { method, path, body } = request;
  const account = accountByCookie(casino, request);
  // Status 303 makes the browser fetch "/" with GET, so reloading does not send the form again.
  // Each cookie in the list gets its own header.
  const goHome = (...cookies: string[]) => html(303, '', { location: '/', 'set-cookie': cookies });

  switch (`${method} ${path}`) {
    case 'GET /':
      return html(200, account ? accountPage(account) : signInPage());
    case 'POST /sign-in': {
      // A form without this field gives null, which equals no name and leads back to the sign-in
      // page.
      const name = new URLSearchParams(body).get('name');
      const wanted = accounts.find((one) => one.name === name);
      if (!wanted) return html(200, signInPage('Nobody here has this name.'));
      return goHome(
        `session=${wanted.session}; Path=/; Secure; HttpOnly; SameSite=Lax`,
        'locale=en; Path=/; Secure',
      );
    }
    case 'POST /sign-out':
      // A maximum age of 0 deletes the cookie. Name and path must be the same as at sign-in, or
      // the browser would keep the old one.
      return goHome('session=; Path=/; Secure; HttpOnly; Max-Age=0');
    default:
      return html(404, page('<h1>There is no such page</h1>'));
  }
}
