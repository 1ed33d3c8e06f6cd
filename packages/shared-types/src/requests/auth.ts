import type { Result } from '../result';
import type { ArgumentKinds } from './argumentKinds';

export type SignInProvider = 'google' | 'apple' | 'github';
/** "computer" is an account that is stored only on this computer. It is used when no account service is set. */
export type SignInWay = SignInProvider | 'computer';
export interface AccountUser {
  readonly id: string;
  readonly email: string;
  readonly name: string | null;
  readonly avatar: string | null;
  readonly provider: SignInProvider | 'email';
  readonly role: string;
}
export interface AuthState {
  readonly user: AccountUser | null;
  readonly isAuthenticated: boolean;
  /** True when "computer" is the only available way to sign in. */
  readonly staysOnComputer?: boolean;
  /** True when the account service knows no provider, so that an e-mail and a password are the only way. */
  readonly signsInByEmail?: boolean;
}
export type SignInAnswer = Result<{ readonly user: AccountUser; readonly isNewUser: boolean }>;
export type AccountExport =
  | { readonly success: true; readonly path: string }
  | { readonly success: false; readonly cancelled: true }
  | { readonly success: false; readonly error: string; readonly cancelled?: undefined };

export interface AuthRequests {
  'auth:loginWithEmail': (
    email: string,
    password: string,
    mode: 'login' | 'register',
    name?: string,
  ) => SignInAnswer;
  'auth:login': (way: SignInWay) => SignInAnswer;
  'auth:logout': () => Result;
  'auth:getUser': () => AuthState;
  'auth:refresh': () => Result<{ readonly user: AccountUser }>;
  'auth:cancelLogin': () => Result;
  'auth:exportData': () => AccountExport;
  'auth:deleteAccount': (confirmEmail: string) => Result;
}
export interface AuthEvents {
  'auth:stateChanged': [state: AuthState];
}

export const authArguments: ArgumentKinds<AuthRequests> = {
  'auth:loginWithEmail': ['text', 'text', 'text', 'text?'],
  'auth:login': ['text'],
  'auth:logout': [],
  'auth:getUser': [],
  'auth:refresh': [],
  'auth:cancelLogin': [],
  'auth:exportData': [],
  'auth:deleteAccount': ['any'],
};
