/*
 * Builds the text about teammates whose tool cannot hide credentials: first the risk, then what
 * happens with the setting off. The wording depends on the providers in the team and on whether
 * this is a Mac.
 */
import type { StaffAgent } from '@brenvik/shared-types';
import { isMac } from '../../app/shortcuts';

/** What the user risks, and what happens otherwise, with teammates whose tool cannot hide credentials. */
export function partialSandboxText(limited: readonly StaffAgent[], mac = isMac()): string {
  // The Set names each provider once, however many teammates use it.
  const providers = [...new Set(limited.map(({ model }) => model.provider))];
  const hasCodex = providers.includes('openai');
  const hasCursor = providers.includes('cursor');
  // Any provider other than 'openai' is called Cursor here.
  const tools = providers.map((provider) => (provider === 'openai' ? 'Codex' : 'Cursor'));
  const problem =
    mac && !hasCodex
      ? "Cursor runs in Brenvik's sandbox, which hides your keys from its commands — all but your macOS keychain, where Cursor keeps its sign-in (an API key in Settings › Providers closes that too)."
      : `${tools.join(' and ')} can't hide your credentials from the commands it runs.`;
  // Codex teammates get no work, Cursor ones work without commands; a mixed team is told both.
  const off = hasCodex
    ? `Codex teammates can't take work here${hasCursor ? '; Cursor teammates work without running commands' : ''}`
    : 'they work without running commands';
  return `${problem} Off: ${off}.`;
}
