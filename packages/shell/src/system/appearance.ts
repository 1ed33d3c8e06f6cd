import type { Appearance, Off } from '../contract';
import { run, spawnWithApp } from './run';

const PORTAL = [
  '--session',
  '--dest=org.freedesktop.portal.Desktop',
  '--object-path=/org/freedesktop/portal/desktop',
];
const SETTINGS = 'org.gnome.desktop.interface';

const read = async (program: string, args: readonly string[]) => {
  const ran = await run(program, args, { seconds: 2 });
  return ran?.code === 0 ? ran.output.toString('utf8') : '';
};

/** The portal answers 1 for dark and 2 for light. Older desktops only have a theme with "dark" in its name. */
export async function readAppearance(): Promise<Appearance> {
  const method = '--method=org.freedesktop.portal.Settings.Read';
  const answer = await read('gdbus', [
    'call',
    ...PORTAL,
    method,
    'org.freedesktop.appearance',
    'color-scheme',
  ]);
  const said = /uint32 ([12])/.exec(answer)?.[1];
  if (said) return said === '1' ? 'dark' : 'light';
  const names = await Promise.all(
    ['color-scheme', 'gtk-theme'].map((key) => read('gsettings', ['get', SETTINGS, key])),
  );
  return /dark/i.test(names.join()) ? 'dark' : 'light';
}

/** Calls `changed` whenever the desktop's appearance changes. */
export function watchAppearance(changed: (appearance: Appearance) => void): Off {
  const watchers = [
    ['gdbus', 'monitor', ...PORTAL],
    ['gsettings', 'monitor', SETTINGS],
  ].map(([program = '', ...args]) => {
    const watcher = spawnWithApp(program, args);
    watcher.on('error', () => {}); // Without the program nothing tells of changes.
    watcher.stdout.on('data', (lines: Buffer) => {
      if (/color-scheme|gtk-theme/.test(lines.toString('utf8')))
        void readAppearance().then(changed);
    });
    return watcher;
  });
  return () => {
    for (const watcher of watchers) watcher.stdin.end();
  };
}
