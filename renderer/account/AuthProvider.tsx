import { createContext, type ReactNode, useContext } from 'react';
import { type Account, useAuth } from './useAuth';

const AccountContext = createContext<Account | undefined>(undefined);

/** Around everything that wants to know who is signed in. */
export function AuthProvider({ children }: { children: ReactNode }) {
  return <AccountContext value={useAuth()}>{children}</AccountContext>;
}

export function useAuthContext(): Account {
  const account = useContext(AccountContext);
  if (!account) throw new Error('useAuthContext must be used within AuthProvider');
  return account;
}
