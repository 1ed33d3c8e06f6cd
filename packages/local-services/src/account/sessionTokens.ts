import { createHmac, timingSafeEqual } from 'node:crypto';

export interface SessionClaims {
  readonly userId: string;
  readonly email: string;
  readonly name: string | null;
  readonly role: string;
  readonly session: string;
  /** Seconds since 1970, as in every JSON Web Token. */
  readonly exp: number;
}

const part = (value: object) => Buffer.from(JSON.stringify(value)).toString('base64url');
const HEADER = part({ alg: 'HS256', typ: 'JWT' });
const signatureOf = (text: string, key: Buffer) => createHmac('sha256', key).update(text).digest();

export function signToken(claims: SessionClaims, key: Buffer): string {
  const text = `${HEADER}.${part(claims)}`;
  return `${text}.${signatureOf(text, key).toString('base64url')}`;
}

/** Undefined when this service did not sign the token, or when it has expired. */
export function readToken(
  token: string,
  key: Buffer,
  nowMs = Date.now(),
): SessionClaims | undefined {
  const [header, payload = '', signature = '', ...rest] = token.split('.');
  // The service issues one kind of signature, so any other header is refused.
  if (header !== HEADER || rest.length > 0) return undefined;
  const expected = signatureOf(`${header}.${payload}`, key);
  const given = Buffer.from(signature, 'base64url');
  if (given.length !== expected.length || !timingSafeEqual(given, expected)) return undefined;
  const claims: SessionClaims = JSON.parse(Buffer.from(payload, 'base64url').toString());
  return claims.exp * 1000 > nowMs ? claims : undefined;
}
