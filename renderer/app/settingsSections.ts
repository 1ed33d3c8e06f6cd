/*
 * Holds the table of settings panes and what is derived from it: the types of a pane and its id,
 * an icon for each id, and the search. The table is the one source. Because it is declared as
 * const, its ids stay literal types, and a new pane widens the id type by itself. The compiler
 * then asks for its icon, while the search picks it up through its label and keywords.
 */
import { SunMedium } from 'lucide-react';
import type { IconKind } from './controls/Icon';

/** The settings screen's groups and panes, in order. The keywords are only searched, never shown. */
export const SETTINGS_SECTIONS = [
  {
    group: 'Workspace',
    items: [
      {
        id: 'general',
        label: 'General',
        keywords: 'default permission chat ask allow background terminals daemon',
      },
      {
        id: 'appearance',
        label: 'Appearance',
        keywords: 'theme dark light system colors palette',
      },
      {
        id: 'notifications',
        label: 'Notifications',
        keywords: 'notify chat finishes sound alert workspace events updates ready',
      },
    ],
  },
  {
    group: 'AI',
    items: [
      {
        id: 'providers',
        label: 'Providers',
        keywords:
          'anthropic claude openai codex zai glm openrouter cursor api key sign in install cli connect models',
      },
      {
        id: 'usage',
        label: 'Usage',
        keywords:
          'usage panel sidebar quota limit weekly window layout compact extended single line count used left remaining hide',
      },
      {
        id: 'assistant',
        label: 'Assistant',
        keywords:
          'acting without asking auto approve focus mode working sounds dock side knows you project context work tracking',
      },
      {
        id: 'voice',
        label: 'Voice',
        keywords: 'voice speech gemini microphone orb puck dictation dictate shortcut talk',
      },
      {
        id: 'memory',
        label: 'Memory',
        keywords:
          'vault notes store in project learn chat agent runs external cli claude codex mcp register',
      },
    ],
  },
  {
    group: 'Extensions',
    items: [
      { id: 'plugins', label: 'Plugins', keywords: 'capabilities permissions automation' },
      {
        id: 'integrations',
        label: 'Integrations',
        keywords: 'jira atlassian issues tickets token',
      },
    ],
  },
  {
    group: 'App',
    items: [
      { id: 'account', label: 'Account', keywords: 'sign out login user email' },
      {
        id: 'hosts',
        label: 'Hosts',
        keywords: 'hosts computers machines cloud server remote access browser web online',
      },
      { id: 'storage', label: 'Storage', keywords: 'disk space worktrees cleanup cache logs' },
      {
        id: 'about',
        label: 'About',
        keywords: 'version settings file updates automatic check download restart',
      },
    ],
  },
] as const;

type SettingsSection = (typeof SETTINGS_SECTIONS)[number];
/**
 * A union of the exact entries, not a general shape: each id, label and keyword text is a literal
 * type.
 */
export type SettingsPane = SettingsSection['items'][number];
export type SettingsPaneId = SettingsPane['id'];

/**
 * The record must have an entry for each pane id and may have no other, so adding, renaming or
 * removing a pane without changing this map fails the type check. An icon is given by name or, as
 * for the assistant, as a component.
 */
export const SETTINGS_ICONS: Readonly<Record<SettingsPaneId, IconKind>> = {
  general: 'gear',
  appearance: 'sun',
  notifications: 'bell',
  providers: 'plug',
  usage: 'bars',
  assistant: SunMedium,
  voice: 'mic',
  memory: 'memory',
  plugins: 'plug',
  integrations: 'links',
  account: 'user',
  hosts: 'servers',
  storage: 'disk',
  about: 'info',
};

/** What the search of the settings screen keeps. */
export function matchesPane({ label, keywords }: SettingsPane, query: string): boolean {
  // The query is sought as one piece, not word by word: "sign in" finds Providers because its
  // keywords hold "key sign in install", while "in sign" would not. Parts of words count, so
  // "update" finds "updates". A query that is empty or only spaces keeps every pane, and the order
  // of the keywords matters for queries of several words.
  return `${label} ${keywords}`.toLowerCase().includes(query.trim().toLowerCase());
}
