/*
 * Calls the account mirror in one place and shares its result by context; `useAccount` throws
 * outside the provider, where the context still has its default of undefined.
 */
import { createContext, type ReactNode, useContext } from 'react';
import { type Account, useAccountMirror } from './useAccountMirror';

const AccountContext = createContext<Account | undefined>(undefined);

/** Around everything that wants to know who is signed in. */
export function AccountProvider({ children }: { children: ReactNode }) {
  return <AccountContext value={useAccountMirror()}>{children}</AccountContext>;
}

export function useAccount(): Account {
  const account = useContext(AccountContext);
  if (!account) throw new Error('useAccount must be used within AccountProvider');
  return account;
}
