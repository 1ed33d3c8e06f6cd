/*
 * Tells the user about a lost connection in steps that depend on how long it lasts. The state
 * 'waiting' starts two timers, which move the phase from 'quiet' to 'told' and then to 'long'.
 * When the waiting ends, the phase goes back to 'quiet'.
 */
import { useEffect, useState } from 'react';
import { Button } from '../app/controls/Button';
import { useWebConnection, webConnectionControl } from '../app/webConnection';
import { OFFLINE_HELP } from './ComputerScreen';
import './ConnectionLine.css';

/** Most lines come back before anybody has to know. */
const QUIET_MS = 1500;
/**
 * Counted from the loss, like the time above: the buttons come after 12 seconds, not after 13.5.
 */
const HELP_MS = 12_000;

/** One quiet line while the web client connects again. What the user does meanwhile waits. */
export function ConnectionLine() {
  const connection = useWebConnection();
  // A boolean for the effect to depend on, so a new connection object that is still waiting does
  // not start the timers again.
  const isLost = connection?.state.kind === 'waiting';
  const [phase, setPhase] = useState<'quiet' | 'told' | 'long'>('quiet');
  useEffect(() => {
    if (!isLost) return;
    const timers = [
      setTimeout(() => setPhase('told'), QUIET_MS),
      setTimeout(() => setPhase('long'), HELP_MS),
    ];
    return () => {
      timers.forEach(clearTimeout);
      setPhase('quiet');
    };
  }, [isLost]);

  // The kind is asked again because the phase is reset only after the render in which the
  // connection is back.
  if (connection?.state.kind !== 'waiting' || phase === 'quiet') return null;
  const name = connection.computer?.name ?? 'Your computer';
  const isOffline = phase === 'long' && connection.state.isOffline;
  return (
    <div className="connection-line" role="status">
      <p>
        {isOffline
          ? `${name} is offline. ${OFFLINE_HELP}`
          : `Connecting to ${name} again… What you type is kept.`}
      </p>
      {phase === 'long' && (
        <Button small onClick={() => webConnectionControl()?.tryNow()}>
          Try now
        </Button>
      )}
      {isOffline && (
        <Button small onClick={() => webConnectionControl()?.choose()}>
          Other computers
        </Button>
      )}
    </div>
  );
}
