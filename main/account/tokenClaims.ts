import { type Fields, fieldsOf, textOf } from '@brenvik/shared-types';

/** The claims in a token. Only the service checks the signature, so they serve for the date and the name alone. */
export function tokenClaims(token: string): Fields {
  try {
    return fieldsOf(JSON.parse(Buffer.from(token.split('.')[1] ?? '', 'base64url').toString()));
  } catch {
    return {};
  }
}

/** Seconds since 1970. */
export function tokenExpiry(token: string): number | undefined {
  const { exp } = tokenClaims(token);
  return typeof exp === 'number' ? exp : undefined;
}

export const tokenUserId = (token: string) => textOf(tokenClaims(token).userId) ?? undefined;
