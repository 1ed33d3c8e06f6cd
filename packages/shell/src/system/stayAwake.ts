import { spawn } from 'node:child_process';

/** Windows: the system required state holds as long as the process that has asked for it. */
const WINDOWS_SCRIPT =
  'Add-Type -Name Power -Namespace Win -MemberDefinition \'[DllImport("kernel32.dll")] public static extern uint SetThreadExecutionState(uint state);\'; [Win.Power]::SetThreadExecutionState(2147483649); Start-Sleep -Seconds 2147483';

function commandFor(platform: string, reason: string): readonly [string, readonly string[]] {
  if (platform === 'darwin') return ['caffeinate', ['-i', '-w', String(process.pid)]];
  if (platform === 'win32') {
    return ['powershell', ['-NoProfile', '-NonInteractive', '-Command', WINDOWS_SCRIPT]];
  }
  // `tail` ends with this process, also after a kill.
  const whileWeRun = ['tail', '--follow', '/dev/null', `--pid=${process.pid}`];
  const hold = ['--what=idle:sleep', '--mode=block', '--who=Brenvik', `--why=${reason}`];
  return ['systemd-inhibit', [...hold, ...whileWeRun]];
}

/** Keeps the computer from going to sleep by itself until the answered function is called. */
export function stayAwake(reason: string): () => void {
  const [program, args] = commandFor(process.platform, reason);
  const holder = spawn(program, args, { stdio: 'ignore', windowsHide: true });
  // A system without it sleeps when it wants to.
  holder.on('error', () => undefined);
  holder.unref();
  return () => holder.kill();
}
