/*
 * Declares the fixed table of settings groups and panes, an icon for each pane and the test that
 * the search uses. The table is a readonly tuple of literal types, and the types after it are read
 * out of it step by step: groups, then their panes, then the panes' ids. A pane that is added to
 * the table therefore reaches all of them by itself.
 */
import type { IconKind } from '../app/controls/Icon';
/** The settings screen's groups and panes, in order. The keywords are only searched, never shown. */
export declare const SETTINGS_SECTIONS: readonly [{
    readonly group: 'Workspace';
    readonly items: readonly [{
        readonly id: 'general';
        readonly label: 'General';
        readonly keywords: 'default permission chat ask allow background terminals daemon';
    }, {
        readonly id: 'appearance';
        readonly label: 'Appearance';
        /**
         * A search for dark or palette can lead here, though the label has neither word.
         */
        readonly keywords: 'theme dark light system colors palette';
    }, {
        readonly id: 'notifications';
        readonly label: 'Notifications';
        readonly keywords: 'notify chat finishes sound alert workspace events updates ready';
    }];
}, {
    readonly group: 'AI';
    readonly items: readonly [{
        readonly id: 'providers';
        readonly label: 'Providers';
        readonly keywords: 'anthropic claude openai codex zai glm openrouter cursor api key sign in install cli connect models';
    }, {
        readonly id: 'usage';
        readonly label: 'Usage';
        readonly keywords: 'usage panel sidebar quota limit weekly window layout compact extended single line count used left remaining hide';
    }, {
        readonly id: 'assistant';
        readonly label: 'Assistant';
        readonly keywords: 'acting without asking auto approve focus mode working sounds dock side knows you project context work tracking';
    }, {
        readonly id: 'voice';
        readonly label: 'Voice';
        readonly keywords: 'voice speech gemini microphone orb puck dictation dictate shortcut talk';
    }, {
        readonly id: 'memory';
        readonly label: 'Memory';
        /**
         * Words may stand in several panes: claude and codex are also keywords of Providers, so a
         * search for one of them can keep both.
         */
        readonly keywords: 'vault notes store in project learn chat agent runs external cli claude codex mcp register';
    }];
}, {
    readonly group: 'Extensions';
    readonly items: readonly [{
        readonly id: 'plugins';
        readonly label: 'Plugins';
        readonly keywords: 'capabilities permissions automation';
    }, {
        readonly id: 'integrations';
        readonly label: 'Integrations';
        readonly keywords: 'jira atlassian issues tickets token';
    }];
}, {
    readonly group: 'App';
    readonly items: readonly [{
        readonly id: 'account';
        readonly label: 'Account';
        readonly keywords: 'sign out login user email';
    }, {
        readonly id: 'hosts';
        readonly label: 'Hosts';
        readonly keywords: 'hosts computers machines cloud server remote access browser web online';
    }, {
        readonly id: 'storage';
        readonly label: 'Storage';
        readonly keywords: 'disk space worktrees cleanup cache logs';
    }, {
        readonly id: 'about';
        readonly label: 'About';
        readonly keywords: 'version settings file updates automatic check download restart';
    }];
}];
/**
 * Indexing the tuple with number gives the union of its groups, not an array.
 */
export type SettingsSection = (typeof SETTINGS_SECTIONS)[number];
/**
 * Goes through each group's items in turn, so this is the union of the panes of all groups.
 */
export type SettingsPane = SettingsSection['items'][number];
/**
 * The ids stay literals, such as 'general' or 'about', and a misspelled one does not compile.
 */
export type SettingsPaneId = SettingsPane['id'];
/**
 * The record is keyed by that union, so a pane without an icon is a type error.
 */
export declare const SETTINGS_ICONS: Readonly<Record<SettingsPaneId, IconKind>>;
/** What the search of the settings screen keeps. */
export declare function matchesPane({ label, keywords }: SettingsPane, query: string): boolean;
