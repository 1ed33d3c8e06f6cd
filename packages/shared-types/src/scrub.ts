const SECRET = '<secret>';

/** Keys and tokens that can be recognised by their format. */
const FORMS: readonly RegExp[] = [
  /-----BEGIN [A-Z ]{0,40}PRIVATE KEY-----[\s\S]*?(?:-----END [A-Z ]{0,40}PRIVATE KEY-----|$)/g,
  /\beyJ[\w-]{10,}\.[\w-]{10,}(?:\.[\w-]*)?/g,
  /\b(?:sk|pk|rk)-[\w-]{16,}/g,
  /\b(?:gh[pousr]_|github_pat_|glpat-|npm_|hst_|web_)[\w-]{16,}/g,
  /\bxox[a-z]-[\w-]{10,}/g,
  /\b(?:AKIA|ASIA)[A-Z\d]{16}\b/g,
  /\bAIza[\w-]{30,}/g,
];
/** A value after a name such as "password" or "token": `password=…`, `"apiKey": "…"`, `Authorization: Bearer …`. */
const NAMED =
  /((?:password|passwd|passphrase|secret|token|api[_-]?key|access[_-]?key|authorization|credential)["']?\s{0,4}[=:]\s{0,4}["']?)(?:(?:bearer|basic|token)\s+)?[^\s"',;&]{4,}/gi;
const BEARER = /\b(bearer\s+)[\w.~+/=-]{8,}/gi;

/** Replaces everything that looks like a password, a key or a token, so that the text can be stored, shown or sent. */
export function scrub(text: string): { readonly text: string } {
  const formless = FORMS.reduce((rest, form) => rest.replace(form, SECRET), text);
  return { text: formless.replace(NAMED, `$1${SECRET}`).replace(BEARER, `$1${SECRET}`) };
}
