import { type CSSProperties, useEffect, useState } from 'react';

const ARMED_SECONDS = 4;

/** The first press arms a button and the second one acts. After four seconds it is disarmed again. */
export function useArmed() {
  const [isArmed, setArmed] = useState(false);
  useEffect(() => {
    if (!isArmed) return;
    const timer = setTimeout(() => setArmed(false), ARMED_SECONDS * 1000);
    return () => clearTimeout(timer);
  }, [isArmed]);

  /** For the button: its look while it is armed. */
  const look = {
    'data-armed': isArmed || undefined,
    style: { '--arm': `${ARMED_SECONDS}s` } as CSSProperties,
  };
  return { isArmed, setArmed, look };
}
