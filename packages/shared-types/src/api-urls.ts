/** The pages have no environment; they read none of these addresses. */
const { process } = globalThis as { process?: { env?: Record<string, string | undefined> } };

/** Each provider's host can be set, so that a proxy or a test server can stand in for it. */
function apiHost(setting: string, usual: string): string {
  return (process?.env?.[setting] || usual).replace(/\/+$/, '');
}
const anthropic = apiHost('BRENVIK_ANTHROPIC_API_HOST', 'https://api.anthropic.com');
const openai = apiHost('BRENVIK_OPENAI_API_HOST', 'https://api.openai.com');
const zai = apiHost('BRENVIK_ZAI_API_HOST', 'https://api.z.ai');

export const ANTHROPIC_API_URL = `${anthropic}/v1/messages`;
export const ANTHROPIC_OAUTH_USAGE_URL = `${anthropic}/api/oauth/usage`;
export const ANTHROPIC_API_VERSION = '2023-06-01';
/** Goes into the beta header of requests made with an account's sign-in. */
export const ANTHROPIC_BETA_OAUTH = 'oauth-2025-04-20';

export const OPENAI_CHAT_URL = `${openai}/v1/chat/completions`;
export const OPENAI_RESPONSES_URL = `${openai}/v1/responses`;
export const OPENAI_MODELS_URL = `${openai}/v1/models`;

export const ZAI_CHAT_URL = `${zai}/api/coding/paas/v4/chat/completions`;
export const ZAI_MODELS_URL = `${zai}/api/coding/paas/v4/models`;
export const ZAI_QUOTA_URL = `${zai}/api/monitor/usage/quota/limit`;
/** No endpoint: paths in Anthropic's style are appended to it. */
export const ZAI_ANTHROPIC_BASE_URL = `${zai}/api/anthropic`;
