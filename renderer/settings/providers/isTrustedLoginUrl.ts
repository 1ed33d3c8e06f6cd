const CLAUDE = ['claude.ai', 'claude.com', 'console.anthropic.com', 'platform.claude.com'];
const GOOGLE = ['google.com', '.google.com', 'antigravity.google'];

/** The hosts of each provider's sign-in pages. An entry with a dot at its start stands for all subdomains. */
const LOGIN_HOSTS: Readonly<Record<string, readonly string[]>> = {
  anthropic: CLAUDE,
  zai: CLAUDE,
  openai: ['auth.openai.com', 'chatgpt.com', 'openai.com'],
  cursor: ['cursor.com', '.cursor.com'],
  gemini: GOOGLE,
  antigravity: GOOGLE,
  copilot: ['github.com'],
  grok: ['auth.x.ai', 'accounts.x.ai', 'x.ai'],
  kimi: ['kimi.com', '.kimi.com', 'moonshot.ai', '.moonshot.ai'],
  qwen: ['alibabacloud.com', '.alibabacloud.com', 'qwen.ai', '.qwen.ai'],
};

/** Whether an address that a program printed may be offered as the provider's sign-in page. */
export function isTrustedLoginUrl(providerId: string, address: string): boolean {
  if (!URL.canParse(address)) return false;
  const { protocol, username, password, hostname } = new URL(address);
  if (protocol !== 'https:' || username || password) return false;
  const hosts = Object.hasOwn(LOGIN_HOSTS, providerId) ? LOGIN_HOSTS[providerId] : undefined;
  return (hosts ?? []).some((host) =>
    host.startsWith('.') ? hostname.endsWith(host) : hostname === host,
  );
}
