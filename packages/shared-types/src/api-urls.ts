/** Pages have no `process` and use none of these addresses. */
const { process } = globalThis as { process?: { env?: Record<string, string | undefined> } };

/** Each provider's address can be changed, for example to a proxy or a test server. */
function apiHost(setting: string, usual: string): string {
  return (process?.env?.[setting] || usual).replace(/\/+$/, '');
}
const anthropic = apiHost('BRENVIK_ANTHROPIC_API_HOST', 'https://api.anthropic.com');
const openai = apiHost('BRENVIK_OPENAI_API_HOST', 'https://api.openai.com');
const zai = apiHost('BRENVIK_ZAI_API_HOST', 'https://api.z.ai');
const gemini = apiHost('BRENVIK_GEMINI_API_HOST', 'https://generativelanguage.googleapis.com');
const openRouter = apiHost('BRENVIK_OPENROUTER_API_HOST', 'https://openrouter.ai');
const xai = apiHost('BRENVIK_XAI_API_HOST', 'https://api.x.ai');
const moonshot = apiHost('BRENVIK_MOONSHOT_API_HOST', 'https://api.moonshot.ai');

export const ANTHROPIC_API_URL = `${anthropic}/v1/messages`;
export const ANTHROPIC_MODELS_URL = `${anthropic}/v1/models`;
export const ANTHROPIC_OAUTH_USAGE_URL = `${anthropic}/api/oauth/usage`;
export const ANTHROPIC_API_VERSION = '2023-06-01';
/** A value of the beta header, for requests with an account's sign-in. */
export const ANTHROPIC_BETA_OAUTH = 'oauth-2025-04-20';

export const OPENAI_CHAT_URL = `${openai}/v1/chat/completions`;
export const OPENAI_RESPONSES_URL = `${openai}/v1/responses`;
export const OPENAI_MODELS_URL = `${openai}/v1/models`;

export const ZAI_CHAT_URL = `${zai}/api/coding/paas/v4/chat/completions`;
export const ZAI_MODELS_URL = `${zai}/api/coding/paas/v4/models`;
export const ZAI_QUOTA_URL = `${zai}/api/monitor/usage/quota/limit`;
/** A base address, to which paths in Anthropic's format are appended. */
export const ZAI_ANTHROPIC_BASE_URL = `${zai}/api/anthropic`;

export const GEMINI_MODELS_URL = `${gemini}/v1beta/models`;

/** Base addresses of interfaces in OpenAI's format. */
export const OPENROUTER_URL = `${openRouter}/api/v1`;
export const XAI_URL = `${xai}/v1`;
export const MOONSHOT_URL = `${moonshot}/v1`;
