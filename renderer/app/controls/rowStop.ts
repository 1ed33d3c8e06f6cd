import { createContext } from 'react';

/** A list is one stop for Tab: it tells its rows which of them is that stop. Outside a list every row is one. */
export const RowStop = createContext<0 | -1 | undefined>(undefined);
