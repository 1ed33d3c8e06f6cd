import { existsSync, mkdirSync, writeFileSync } from 'node:fs';
import { delimiter, join } from 'node:path';
import type { FrameColors } from '../contract';

const NAME = 'brenvik';

/** A data folder for the browser. Otherwise it would add the pages to the user's menu when it installs them. */
const dataHome = (profile: string) => join(profile, 'xdg');
const themeFolder = (profile: string) => join(dataHome(profile), 'themes', NAME);

/**
 * When the browser installs the pages, it runs these programs a dozen times for a menu entry and icons that nobody sees.
 * That takes seconds and leaves files in the home folder. So the browser finds programs that do nothing.
 */
const DESKTOP_PROGRAMS = ['xdg-desktop-menu', 'xdg-icon-resource', 'update-desktop-database'];

const isDark = (color: string) => {
  const [red = 0, green = 0, blue = 0] =
    color.match(/[\da-f]{2}/gi)?.map((part) => Number.parseInt(part, 16)) ?? [];
  return 0.299 * red + 0.587 * green + 0.114 * blue < 128;
};

/**
 * Until its page has painted, a window shows the colours of the desktop's theme. So the browser gets a theme with the
 * last colours of the app. The very first start uses the desktop's theme.
 */
export function saveFrameTheme(profile: string, { background }: FrameColors): void {
  if (!/^#[\da-f]{6}$/i.test(background)) return;
  const dark = isDark(background);
  const bases = {
    'gtk-3.0': `Adwaita/gtk-contained${dark ? '-dark' : ''}.css`,
    'gtk-4.0': `Default/Default-${dark ? 'dark' : 'light'}.css`,
  };
  for (const [version, base] of Object.entries(bases)) {
    const folder = join(themeFolder(profile), version);
    mkdirSync(folder, { recursive: true });
    writeFileSync(
      join(folder, 'gtk.css'),
      `@import url("resource:///org/gtk/libgtk/theme/${base}");
@define-color theme_bg_color ${background};
window, .background, headerbar, .titlebar { background: ${background}; }
`,
    );
  }
}

export function frameEnvironment(profile: string): NodeJS.ProcessEnv {
  const programs = join(dataHome(profile), 'bin');
  mkdirSync(programs, { recursive: true });
  for (const name of DESKTOP_PROGRAMS) {
    writeFileSync(join(programs, name), '#!/bin/sh\n', { mode: 0o755 });
  }
  return {
    XDG_DATA_HOME: dataHome(profile),
    BREAKPAD_DUMP_LOCATION: join(profile, 'Crash Reports'),
    PATH: [programs, process.env.PATH].join(delimiter),
    ...(existsSync(themeFolder(profile)) && { GTK_THEME: NAME }),
  };
}
