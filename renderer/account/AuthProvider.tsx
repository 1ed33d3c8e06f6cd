/*
 * Calls `useAuth` in one place and shares the result by context, so its readers see the same
 * account; a reader outside the provider gets an error instead of undefined.
 */
import { createContext, type ReactNode, useContext } from 'react';
import { type Account, useAuth } from './useAuth';

const AccountContext = createContext<Account | undefined>(undefined);

/** Gives everything inside it access to the signed-in user. */
export function AuthProvider({ children }: { children: ReactNode }) {
  return <AccountContext value={useAuth()}>{children}</AccountContext>;
}

export function useAuthContext(): Account {
  const account = useContext(AccountContext);
  if (!account) throw new Error('useAuthContext must be used within AuthProvider');
  return account;
}
