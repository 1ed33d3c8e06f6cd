import type { ArgumentKinds } from './argumentKinds';

export interface WindowRequests {
  'window:reload': () => void;
  'window:new': () => void;
  'window:newWithProject': (projectPath: string) => void;
  /** Moves a tab to the window at a point of the screen, if there is one. */
  'window:transferProjectToWindow': (
    screenX: number,
    screenY: number,
    projectPath: string,
  ) => { readonly transferred: boolean };
  'window:close': () => void;
  'window:copy': () => void;
  'window:selectAll': () => void;
}
export interface WindowEvents {
  'window:projectAdded': [projectPath: string];
  'window:projectRemoved': [projectPath: string];
}

export const windowArguments: ArgumentKinds<WindowRequests> = {
  'window:reload': [],
  'window:new': [],
  'window:newWithProject': ['text'],
  'window:transferProjectToWindow': ['number', 'number', 'text'],
  'window:close': [],
  'window:copy': [],
  'window:selectAll': [],
};
