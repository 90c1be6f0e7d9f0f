import type { Session } from '@supabase/supabase-js';
import { getCachedUserId } from '@/core/identity';
import type { RouteName } from '@/app/navigation/routes';
import { createListeners } from '@/core/store';

/** Decides which screens the app has. */
export interface RootState {
  /** "booting" until it is known whether somebody is signed in, and never again. */
  authGate: 'booting' | 'signedOut' | 'allowed';
  /**
   * The session that the backend's client has last reported. Can be null after a start without a network, though the
   * user is known.
   */
  session: Session | null;
  startRoute: RouteName;
  passwordChangePending: boolean;
  role: string;
  /** For staff: whether the business has active field crew. */
  hasOperators: boolean;
  /** The user who has come to a home screen, or to a page of our web site, since the app started. */
  homeReachedBy: string | null;
  /** The start route with which the present screens were mounted. */
  builtFor: RouteName;
  /** Whether the business had field crew when the present screens were mounted. */
  builtForCrew: boolean;
  /** The email address of a user who has signed in by a mailed link, until a toast says so. */
  newcomer?: string;
  /** The session ended without the user's doing, and the user has to be told. */
  hasExpired: boolean;
}

type Change = Partial<Omit<RootState, 'builtFor' | 'builtForCrew'>>;

export interface Root {
  get: () => RootState;
  set: (change: Change) => void;
  subscribe: (listener: () => void) => () => void;
}

const NOBODY = {
  session: null,
  startRoute: 'Auth',
  passwordChangePending: false,
  role: 'admin',
  hasOperators: false,
  hasExpired: false,
} satisfies Change;

export const SIGNED_OUT = { ...NOBODY, authGate: 'signedOut' } satisfies Change;

/** The id of the signed-in user. Without a session, this is the id that the phone remembers. */
export const userIdOf = ({ session }: Pick<RootState, 'session'>) => session?.user.id ?? getCachedUserId();

const hasComeHome = (state: RootState): boolean =>
  state.homeReachedBy !== null && state.homeReachedBy === userIdOf(state);

/** Whether somebody is signed in. False for an owner who is still setting up the business. */
export const isSignedInAndSetUp = (state: RootState): boolean =>
  state.authGate === 'allowed' && (state.startRoute !== 'Onboarding' || hasComeHome(state));

export function createRoot(): Root {
  let state: RootState = {
    ...NOBODY,
    authGate: 'booting',
    homeReachedBy: null,
    builtFor: 'Auth',
    builtForCrew: false,
  };
  const { subscribe, notify } = createListeners();
  return {
    get: () => state,
    set(change) {
      const next = { ...state, ...change };
      // `builtFor` and `builtForCrew` are part of the React key of all screens. Once the user has reached home, they
      // stay as they are: a new key would mount the screens anew, and a half-filled form would be lost.
      if (!hasComeHome(next)) {
        next.builtFor = next.startRoute;
        next.builtForCrew = next.hasOperators;
      }
      const isNew = (Object.keys(next) as (keyof RootState)[]).some((key) => next[key] !== state[key]);
      if (!isNew) return;
      state = next;
      notify();
    },
    subscribe,
  };
}

/**
 * The React key of the screens: when it changes, all screens are mounted anew. While `authGate` is "signedOut", the key
 * stays the same: a sign-in already changes other fields then, and a new key would empty the sign-in form.
 */
export function navigatorKey(state: RootState): string {
  const { authGate, builtFor, passwordChangePending, role, builtForCrew } =
    state.authGate === 'signedOut'
      ? { ...state, ...SIGNED_OUT, builtFor: 'Auth', builtForCrew: false }
      : state;
  const user = authGate === 'signedOut' ? null : userIdOf(state);
  return [authGate, user ?? 'no-user', builtFor, passwordChangePending, role, builtForCrew].join('-');
}
