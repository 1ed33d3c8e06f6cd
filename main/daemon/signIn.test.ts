import { existsSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { temporaryFolder } from '@brenvik/state/test/temporaryFolder';
import { expect, test } from 'vitest';
import { createLaunchAgent, type LaunchConfig, type SignInOptions } from './launchAgent';
import { buildLauncher, createWindowsTask, runEntryName } from './windowsTask';

const config: LaunchConfig = {
  runnerPath: '/Applications/A & B.app/run',
  runnerEnv: { BRENVIK_APP_VERSION: '1.2.3', 'with-dash': 'say "hi"' },
  serverEntry: '/srv/<x>/index.js',
  workingDir: '/srv/<x>',
};

/** The system's tools as a record of what was asked of them. */
function system(platform: NodeJS.Platform, answers: (call: string) => string) {
  const home = temporaryFolder();
  const calls: string[] = [];
  const options: SignInOptions = {
    platform,
    env: {},
    home,
    stateDir: join(home, 'state'),
    run: async (program, args) => {
      calls.push([program, ...args].join(' ').replaceAll(home, '~'));
      return answers(args.join(' '));
    },
  };
  return { home, calls, options };
}

test('macOS keeps the job: the same settings load it once, a moved app loads it again', async () => {
  let loaded = '';
  const { home, calls, options } = system('darwin', (call) => {
    if (call.startsWith('bootstrap')) loaded = 'com.brenvik.daemon';
    return loaded;
  });
  const agent = createLaunchAgent(options, 501);
  expect(await agent.install(config)).toEqual({ installed: true, loaded: true });
  await agent.install(config);
  await agent.install({ ...config, runnerPath: '/elsewhere' });

  const load = [
    '/bin/launchctl bootout gui/501/com.brenvik.daemon',
    '/bin/launchctl bootstrap gui/501 ~/Library/LaunchAgents/com.brenvik.daemon.plist',
  ];
  expect(calls.filter((call) => !call.includes(' list '))).toEqual([...load, ...load]);
  const text = readFileSync(join(home, 'Library/LaunchAgents/com.brenvik.daemon.plist'), 'utf8');
  expect(text).toContain(
    '<string>/elsewhere</string>\n    <string>/srv/&lt;x&gt;/index.js</string>',
  );
  expect(text).toContain('    <key>with-dash</key>\n    <string>say "hi"</string>\n');
  expect(text).toContain('  <key>KeepAlive</key>\n  <dict>\n    <key>Crashed</key>\n    <true/>');
});

test('the Windows launcher starts the service hidden, with every text quoted', () => {
  expect(buildLauncher(config, 'C:\\state\\logs').split('\r\n')).toEqual([
    "' Brenvik's background service, started at sign-in (windowsTask). Rewritten by the app; edits are lost.",
    'Set shell = CreateObject("WScript.Shell")',
    'Set env = shell.Environment("PROCESS")',
    'env("BRENVIK_APP_VERSION") = "1.2.3"',
    'shell.CurrentDirectory = "/srv/<x>"',
    'shell.Run "cmd /c """"/Applications/A & B.app/run"" ""/srv/<x>/index.js"" >> ""C:\\state\\logs\\daemon.out.log"" 2>> ""C:\\state\\logs\\daemon.err.log""""", 0, False',
    '',
  ]);
});

test('Windows registers the launcher once, and never a path that cmd would rewrite', async () => {
  const { home, calls, options } = system('win32', (call) =>
    call.startsWith('query') && calls.length > 1 ? 'BrenvikDaemon' : '',
  );
  const task = createWindowsTask(options);
  expect(await task.install(config)).toEqual({ installed: true, changed: true });
  expect(await task.install(config)).toEqual({ installed: true, changed: false });
  expect(await task.install({ ...config, serverEntry: 'C:\\%TEMP%\\x.js' })).toEqual({
    installed: false,
    changed: false,
  });
  const reg = 'C:\\Windows\\System32\\reg.exe';
  const key = 'HKCU\\Software\\Microsoft\\Windows\\CurrentVersion\\Run';
  const command = '"C:\\Windows\\System32\\wscript.exe" //B //NoLogo "~/state/daemon-launch.vbs"';
  expect(calls).toEqual([
    `${reg} query ${key} /v BrenvikDaemon`,
    `${reg} add ${key} /v BrenvikDaemon /t REG_SZ /d ${command} /f`,
    `${reg} query ${key} /v BrenvikDaemon`,
  ]);
  await task.remove();
  expect(existsSync(join(home, 'state/daemon-launch.vbs'))).toBe(false);
});

test('on Linux nothing is installed and no tool is run', async () => {
  const { calls, options } = system('linux', () => '');
  const agent = createLaunchAgent(options);
  const task = createWindowsTask(options);
  await Promise.all([agent.bootout(), agent.kickstart(), task.remove()]);
  expect([await agent.install(config), await task.install(config), calls]).toEqual([
    { installed: false, loaded: false, error: 'Only supported on macOS' },
    { installed: false, changed: false },
    [],
  ]);
});

test('each developer profile has an entry of its own', () => {
  const entries = [{}, { BRENVIK_DEV: '1' }, { BRENVIK_DEV: '1', BRENVIK_PROFILE: 'my_profile!' }];
  expect(entries.map(runEntryName)).toEqual([
    'BrenvikDaemon',
    'BrenvikDaemonDev',
    'BrenvikDaemonDev-myprofile',
  ]);
});
