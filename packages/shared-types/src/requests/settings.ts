import type { Result } from '../result';
import type { ArgumentKinds } from './argumentKinds';

export type ChatPermissionMode = 'suggestion-only' | 'ask-before-change' | 'allow-session';
export type AppearanceMode = 'system' | 'light' | 'dark';
export type ColorTheme = 'midnight' | 'slate' | 'moss' | 'ember' | 'plum';

export interface EditorSettings {
  readonly wordWrap: 'on' | 'off';
  readonly lineNumbers: 'on' | 'off';
  readonly minimap: boolean;
  readonly stickyScroll: boolean;
  readonly bracketPairColorization: boolean;
}
export interface MemorySettings {
  readonly enabled?: boolean;
  readonly storeInProject?: boolean;
  readonly sources?: {
    readonly chat?: boolean;
    readonly agents?: boolean;
    readonly externalClis?: boolean;
  };
}
/** Settings that the settings screen and other controls can change. A nested record is always replaced as a whole. */
export interface Preferences {
  readonly defaultChatPermissionMode?: ChatPermissionMode;
  readonly useBackgroundDaemon?: boolean;
  readonly chatNotifications?: boolean;
  readonly chatNotificationSound?: string;
  readonly assistantNotifications?: boolean;
  readonly updateNotifications?: boolean;
  readonly showUsagePanel?: boolean;
  readonly usagePanelView?: 'full' | 'compact' | 'title';
  readonly usageDisplay?: 'used' | 'remaining';
  readonly hiddenUsageProviders?: readonly string[];
  readonly assistantAutoApprove?: boolean;
  readonly assistantFocusMode?: boolean;
  readonly assistantSounds?: boolean;
  readonly assistantPanelPosition?: 'left' | 'right';
  readonly assistantVoiceName?: string;
  readonly assistantPuck?: boolean;
  readonly dictationMode?: 'hold' | 'toggle';
  readonly dictationShortcut?: string | null;
  readonly memory?: MemorySettings;
  readonly autoUpdate?: boolean;
  readonly shareUsageData?: boolean;
  readonly editor?: EditorSettings;
  readonly zoomLevel?: number;
}
/** The content of the settings file. Any key may be missing, and then has its default value. */
export interface Settings extends Preferences {
  readonly appearanceMode?: AppearanceMode;
  readonly colorTheme?: ColorTheme;
  readonly remoteKeepAwake?: boolean;
  /** Whether models may use the built-in browser. Missing until the user has decided. */
  readonly browserTools?: boolean;
  /** The provider and the model for the AI features. */
  readonly ai?: { readonly provider: string; readonly model: string };
}

export interface SettingsRequests {
  'settings:getSettings': () => Settings;
  'settings:getPath': () => string;
  'settings:updateAI': (provider: string, model: string) => Result<{ readonly settings: Settings }>;
  'settings:updateTheme': (colorTheme: ColorTheme, appearanceMode: AppearanceMode) => Result;
  'settings:updatePreferences': (patch: Preferences) => Result<{ readonly settings: Settings }>;
}
export interface SettingsEvents {
  'settings:changed': [settings: Settings];
}

export const settingsArguments: ArgumentKinds<SettingsRequests> = {
  'settings:getSettings': [],
  'settings:getPath': [],
  'settings:updateAI': ['text', 'text'],
  'settings:updateTheme': ['text', 'text'],
  'settings:updatePreferences': ['record'],
};
