/*
 * Offers to raise the macOS cap on terminals and, if the user agrees, installs a launch service
 * that sets it again at every start of the machine. A call first rules out the cases with nothing
 * to offer: another system, a service file already in place, a cap that is unknown or high enough,
 * or an earlier refusal. Then it asks, runs one privileged script and reports the outcome. The
 * refusal is kept in a JSON file in the home folder. Everything that touches the system goes
 * through the tools that are passed in.
 */
import { execFile } from 'node:child_process';
import { mkdirSync, readFileSync, statSync, writeFileSync } from 'node:fs';
import { homedir } from 'node:os';
import { dirname, join } from 'node:path';
import { failure, type Result } from '@brenvik/shared-types';
import type { Question } from '@brenvik/shell/contract';
import { currentShell } from './currentShell';
import { appleScriptText, shellWord } from './quoted';

/**
 * The cap that the service sets and below which the offer is made. The question's text names 999
 * as well, so both must change together.
 */
const TARGET_PTMX_MAX = 999;
const PLIST = '/Library/LaunchDaemons/com.brenvik.ptmx.plist';

export const PLIST_TEXT = `<?xml version="1.0" encoding="UTF-8"?>
<!DOCTYPE plist PUBLIC "-//Apple//DTD PLIST 1.0//EN" "http://www.apple.com/DTDs/PropertyList-1.0.dtd">
<plist version="1.0">
<dict>
  <key>Label</key>
  <string>com.brenvik.ptmx</string>
  <key>ProgramArguments</key>
  <array>
    <string>/usr/sbin/sysctl</string>
    <string>-w</string>
    <string>kern.tty.ptmx_max=${TARGET_PTMX_MAX}</string>
  </array>
  <key>RunAtLoad</key>
  <true/>
  <key>KeepAlive</key>
  <false/>
</dict>
</plist>
`;

interface PromptState {
  readonly declined?: boolean;
  readonly declinedAt?: number;
  readonly raisedAt?: number;
}

/** Programs of the system and the clock, passed in so that the tests run on every system. */
export interface PtyLimitTools {
  readonly platform: string;
  readonly home: string;
  readonly plist: string;
  run(
    program: string,
    args: readonly string[],
  ): Promise<{ code: number; stdout: string; stderr: string }>;
  ask(question: Question): Promise<number>;
}

const system: PtyLimitTools = {
  platform: process.platform,
  home: homedir(),
  plist: PLIST,
  run: (program, args) =>
    new Promise((resolve) => {
      // The promise resolves even when the program fails, so callers look at the code and need no
      // catch. A program that could not start has a text such as ENOENT as its error code, and one
      // ended by a signal has no number either: both become -1. With no stderr, the error's
      // message then tells the reason.
      execFile(program, args, (error, stdout, stderr) => {
        const code = error ? (typeof error.code === 'number' ? error.code : -1) : 0;
        resolve({ code, stdout, stderr: stderr || (code === -1 ? (error?.message ?? '') : '') });
      });
    }),
  ask: (question) => currentShell().system.ask(undefined, question),
};

/**
 * A missing path gives false instead of an exception. Other failures, such as a folder that may
 * not be read, still throw.
 */
const isFile = (path: string) => statSync(path, { throwIfNoEntry: false })?.isFile() ?? false;

/**
 * The cap in force now, or undefined when sysctl fails or prints no number: "511\n" gives 511, and
 * an empty output parses to NaN and gives undefined.
 */
async function getCurrentPtmxMax(tools: PtyLimitTools): Promise<number | undefined> {
  const { code, stdout } = await tools.run('/usr/sbin/sysctl', ['-n', 'kern.tty.ptmx_max']);
  const value = Number.parseInt(stdout.trim(), 10);
  return code === 0 && Number.isFinite(value) ? value : undefined;
}

/** The privileged command writes the fixed text itself. A file to copy could be swapped before root reads it. */
export function raiseScript(plist: string): string {
  // The steps are joined with && so that the first failure ends the script and its exit code
  // reaches the caller. The unload is the exception: it fails when no service is loaded yet, so
  // its group ends in true. Loading the service covers later starts, and the last line raises the
  // cap at once. The file's text is an argument of printf, not its format, so a percent sign in it
  // would stay as it is.
  const command = [
    `/usr/bin/printf %s ${shellWord(PLIST_TEXT)} > ${shellWord(plist)}`,
    `/usr/sbin/chown root:wheel ${shellWord(plist)}`,
    `/bin/chmod 644 ${shellWord(plist)}`,
    `{ /bin/launchctl unload ${shellWord(plist)} 2>/dev/null || true; }`,
    `/bin/launchctl load -w ${shellWord(plist)}`,
    `/usr/sbin/sysctl -w kern.tty.ptmx_max=${TARGET_PTMX_MAX}`,
  ].join(' && ');
  const prompt =
    'Brenvik would like to raise the macOS terminal (PTY) limit so you can open as many terminals as you need across projects.';
  // Quoting happens twice, from the inside out: first each word for the shell, then the whole
  // command for AppleScript. In the other order the backslashes that the shell quoting adds would
  // not be escaped for AppleScript.
  return `do shell script ${appleScriptText(command)} with administrator privileges with prompt ${appleScriptText(prompt)}`;
}

async function applyRaise(tools: PtyLimitTools): Promise<Result & { cancelled?: boolean }> {
  const script = raiseScript(tools.plist);
  const { code, stderr } = await tools.run('/usr/bin/osascript', ['-e', script]);
  if (code === 0) return { success: true };
  // Closing the password dialog is told apart from a real failure by the text, since both end with
  // a nonzero code. Both spellings of "cancelled" match, and so does the error number -128 on its
  // own.
  const cancelled = /user cancell?ed|-128/i.test(stderr);
  return failure(cancelled ? 'User cancelled' : stderr.trim() || `osascript exited ${code}`, {
    cancelled,
  });
}

/**
 * The offer that is under way, if there is one. It is cleared when the offer ends, so a later call
 * checks everything afresh.
 */
let running: Promise<void> | undefined;

/** Offers once to lift the machine's cap on terminals; calls while the question is open share it. Never fails. */
export function maybePromptPtyLimitRaise(tools: PtyLimitTools = system): Promise<void> {
  running ??= prompt(tools)
    .catch(() => {
      // Without an answer nothing is raised, and the question comes again.
    })
    .finally(() => {
      running = undefined;
    });
  return running;
}

async function prompt(tools: PtyLimitTools): Promise<void> {
  // The cheap checks come first. The service file itself is the sign that the raise was done, so
  // raisedAt is written but not consulted here.
  if (tools.platform !== 'darwin' || isFile(tools.plist)) return;
  const cap = await getCurrentPtmxMax(tools);
  if (cap === undefined || cap >= TARGET_PTMX_MAX) return;
  const stateFile = join(tools.home, '.brenvik/pty-limit-state.json');
  const state = readState(stateFile);
  if (state.declined) return;
  const choice = await tools.ask({
    title: 'Increase macOS Terminal Limit',
    message:
      'Brenvik can lift the macOS terminal (PTY) limit so you can open as many terminals as you need.',
    detail: `The current system-wide cap is ${cap}, shared by every app on your Mac. Brenvik will install a tiny system service that raises it to 999 now and on every reboot.\n\nYou'll be asked for your admin password once.`,
    buttons: ['Raise Limit', 'Not Now', "Don't Ask Again"],
    cancel: 1,
  });
  // The answer is the index of the button. "Not Now" is 1 and writes nothing, so a later call asks
  // again; only 2 is remembered.
  if (choice === 2) writeState(stateFile, { ...state, declined: true, declinedAt: Date.now() });
  if (choice !== 0) return;
  const raised = await applyRaise(tools);
  if (raised.success) {
    writeState(stateFile, { ...state, raisedAt: Date.now(), declined: false });
    // The cap is read again so that the message names what the system really uses. The target
    // stands in when it can't be read.
    const now = (await getCurrentPtmxMax(tools)) ?? TARGET_PTMX_MAX;
    await tools.ask({
      title: 'Terminal limit raised',
      message: `Brenvik raised the macOS PTY cap to ${now}.`,
      detail: 'The change is active immediately and will persist across reboots.',
      buttons: ['OK'],
      cancel: 0,
    });
  } else if (!raised.cancelled) {
    await tools.ask({
      title: "Couldn't raise PTY limit",
      message: "Brenvik couldn't apply the new limit.",
      detail: raised.error || 'Unknown error',
      buttons: ['OK'],
      cancel: 0,
    });
  }
}

function readState(file: string): PromptState {
  try {
    const state: unknown = JSON.parse(readFileSync(file, 'utf8'));
    // JSON such as null or 5 is valid but has no fields, so it counts as an empty state, like a
    // missing or broken file.
    return typeof state === 'object' && state !== null ? state : {};
  } catch {
    return {}; // not asked yet
  }
}

function writeState(file: string, state: PromptState): void {
  try {
    mkdirSync(dirname(file), { recursive: true });
    writeFileSync(file, JSON.stringify(state, null, 2));
  } catch {
    // The question comes again at the next start.
  }
}
