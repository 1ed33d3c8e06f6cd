/*
 * Asks the background service for its status at an interval and shows a notice while that status
 * carries a stale entry. The notice names both versions and what the service waits for, and offers
 * a restart. A restart ends with another read of the status, so the same state decides whether the
 * notice stays or goes.
 */
import type { ServiceStatus, ServiceWork } from '@brenvik/shared-types';
import { messageOf } from '@brenvik/shared-types/result';
import { useState } from 'react';
import { bridge } from '../../app/bridge';
import { Button } from '../../app/controls/Button';
import { Notice } from '../../app/controls/Notice';
import { Tooltip } from '../../app/controls/Tooltip';
import { counted } from '../../app/format';
import { useRepeated } from '../../app/useRepeated';
import './DaemonVersionBanner.css';

const POLL_MS = 30_000;

/**
 * Starts with a space because the text is appended directly to a finished sentence. One terminal,
 * two agents and company work give " It is waiting for 1 terminal in use, 2 agents, work in Agents
 * to finish." With no work, or with all counts at zero, the result is empty and the sentence
 * stands alone.
 */
export function daemonWaitText(work: ServiceWork | null | undefined): string {
  if (!work) return '';
  const parts = [
    work.terminals.length > 0 &&
      counted(work.terminals.length, 'terminal in use', 'terminals in use'),
    work.agents > 0 && counted(work.agents, 'agent'),
    work.company > 0 && 'work in Agents',
  ].filter((part) => part !== false);
  return parts.length > 0 ? ` It is waiting for ${parts.join(', ')} to finish.` : '';
}

/** Shown while an older service still runs behind a newer app, because it has work to finish. */
export function DaemonVersionBanner() {
  const [status, setStatus] = useState<Extract<ServiceStatus, { ok: true }>>();
  const [isHidden, setHidden] = useState(false);
  const [isRestarting, setRestarting] = useState(false);
  const [error, setError] = useState('');

  async function read() {
    const answer = await bridge.daemon?.status?.().catch(() => undefined);
    // A failed call or an answer that is not ok keeps the last good status, so one missed poll
    // does not make the banner vanish.
    if (answer?.ok) setStatus(answer);
  }
  useRepeated(read, POLL_MS);

  async function restart() {
    setRestarting(true);
    setError('');
    try {
      const answer = await bridge.daemon.restart();
      if (!answer.success) setError(answer.error || 'The service did not come back.');
      // Read after a refusal as well as after a success. If stale is gone, the banner disappears
      // at once instead of at the next poll.
      await read();
    } catch (thrown) {
      setError(messageOf(thrown));
    }
    // Reached on both paths, since the catch does not throw again. Otherwise the button would stay
    // busy after a failure.
    setRestarting(false);
  }

  const stale = status?.stale;
  if (!stale || isHidden) return null;
  const running = stale.running ? `version ${stale.running}` : 'an older version';
  return (
    <Notice
      className="daemon-banner"
      dismissLabel="Hide until next launch"
      onDismiss={() => setHidden(true)}
      action={
        <Tooltip label="Commands still running stop; every terminal reopens in its folder">
          <Button small busy={isRestarting && 'Restarting…'} onClick={restart}>
            Restart now
          </Button>
        </Tooltip>
      }
    >
      Brenvik {stale.app} is installed; its background service still runs {running} and moves to the
      new one by itself once nothing is running in it.{daemonWaitText(status.waitingFor)}
      {error && (
        <span className="tone" data-tone="danger" role="alert">
          {' '}
          {error}
        </span>
      )}
    </Notice>
  );
}
