import { createContext, type ReactNode, useContext } from 'react';

const Covered = createContext(false);

/** Whether another screen lies over the component. Then its keys and commands are off. */
export const useIsCovered = () => useContext(Covered);

/** A screen that another one may cover. It stays alive meanwhile. */
export function CoveredScreen({ covered, children }: { covered: boolean; children: ReactNode }) {
  const isOutsideCovered = useIsCovered();
  return <Covered value={isOutsideCovered || covered}>{children}</Covered>;
}
