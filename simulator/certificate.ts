import {
  createHash,
  createPrivateKey,
  createPublicKey,
  generateKeyPairSync,
  randomBytes,
  sign,
} from 'node:crypto';
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';

export interface Certificate {
  /** `key` and `cert` are PEM texts. */
  readonly key: string;
  readonly cert: string;
  /** The SHA-256 hash of the public key, in base64. With it, a browser can be told to trust only this key. */
  readonly publicKeyHash: string;
}

export const CERTIFICATE_FILE = 'certificate.pem';

/** Returns the certificate in the folder, or makes one. Without a folder, makes a new one each time. */
export function readCertificate(hosts: readonly string[], folder?: string): Certificate {
  if (!folder) return makeCertificate(hosts);
  const file = join(folder, CERTIFICATE_FILE);
  let pem: string;
  try {
    pem = readFileSync(file, 'utf8');
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== 'ENOENT') throw error;
    const made = makeCertificate(hosts);
    mkdirSync(folder, { recursive: true });
    writeFileSync(file, made.key + made.cert, { mode: 0o600 });
    return made;
  }
  const start = pem.indexOf('-----BEGIN CERTIFICATE-----');
  return describe(pem.slice(0, start), pem.slice(start));
}

function makeCertificate(hosts: readonly string[]): Certificate {
  const { privateKey, publicKey } = generateKeyPairSync('ec', { namedCurve: 'P-256' });
  const ecdsaWithSha256 = sequence(oid('2a8648ce3d040302'));
  const name = sequence(set(sequence(oid('550403'), utf8(hosts[0] ?? 'localhost'))));
  const day = 24 * 60 * 60 * 1000;
  const body = sequence(
    tagged(0, integer(Buffer.from([2]))),
    integer(randomBytes(16)),
    ecdsaWithSha256,
    name,
    sequence(time(Date.now() - day), time(Date.now() + 3650 * day)),
    name,
    publicKey.export({ type: 'spki', format: 'der' }),
    tagged(3, sequence(sequence(oid('551d11'), octets(sequence(...hosts.map(dnsName)))))),
  );
  const der = sequence(body, ecdsaWithSha256, bits(sign('sha256', body, privateKey)));
  const lines = der.toString('base64').replace(/.{64}(?=.)/g, '$&\n');
  return describe(
    privateKey.export({ type: 'pkcs8', format: 'pem' }).toString(),
    `-----BEGIN CERTIFICATE-----\n${lines}\n-----END CERTIFICATE-----\n`,
  );
}

function describe(key: string, cert: string): Certificate {
  const publicKey = createPublicKey(createPrivateKey(key)).export({ type: 'spki', format: 'der' });
  return { key, cert, publicKeyHash: createHash('sha256').update(publicKey).digest('base64') };
}

/** Encodes a DER value: its tag, its length and its content. */
function der(tag: number, ...content: Buffer[]): Buffer {
  const body = Buffer.concat(content);
  const bytes = body.length < 128 ? [body.length] : [0x82, body.length >> 8, body.length & 0xff];
  return Buffer.concat([Buffer.from([tag, ...bytes]), body]);
}

const sequence = (...content: Buffer[]) => der(0x30, ...content);
const set = (...content: Buffer[]) => der(0x31, ...content);
const oid = (hex: string) => der(0x06, Buffer.from(hex, 'hex'));
const utf8 = (text: string) => der(0x0c, Buffer.from(text));
const octets = (content: Buffer) => der(0x04, content);
const bits = (content: Buffer) => der(0x03, Buffer.from([0]), content);
const tagged = (number: number, content: Buffer) => der(0xa0 + number, content);
const dnsName = (host: string) => der(0x82, Buffer.from(host));

/** Encodes a positive integer in its shortest form. If the top bit is set, a zero byte keeps it positive. */
function integer(bytes: Buffer): Buffer {
  const start = bytes.findIndex((byte) => byte !== 0);
  const short = bytes.subarray(Math.max(0, start));
  return der(0x02, (short[0] ?? 0) & 0x80 ? Buffer.concat([Buffer.from([0]), short]) : short);
}

/** The format UTCTime has two digits for the year, and ends with 2049. */
function time(at: number): Buffer {
  const text = new Date(at).toISOString().replace(/\.\d+|[-:T]/g, '');
  return der(0x17, Buffer.from(text.slice(2)));
}
