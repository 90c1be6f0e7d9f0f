import type { NoticeTap, Push } from '../../src/platform/push/types.ts';

/** What the user has decided so far. An `unasked` user allows notices when the app asks. */
type Permission = 'granted' | 'provisional' | 'unasked' | 'refused' | 'refused for good';

const AT_FIRST = {
  permission: 'granted' as Permission,
  token: 'ExponentPushToken[played]' as string | null,
  isRealPhone: true,
  launchTap: null as NoticeTap | null,
  timesAsked: 0,
};

const listeners: ((tap: NoticeTap) => void)[] = [];
const receivers = new Set<(data: unknown) => void>();

/** A played phone, for `vi.mock('@/platform/push', () => import('…/pushPhone'))`. */
export const phone = {
  ...AT_FIRST,
  tap: (tap: NoticeTap) => listeners.forEach((listener) => listener(tap)),
  receive: (data: unknown) => receivers.forEach((receiver) => receiver(data)),
  reset: (): void => void Object.assign(phone, AT_FIRST),
};

export const push: Push = {
  isRealPhone: () => phone.isRealPhone,
  readPermission: async () => ({
    granted: phone.permission === 'granted',
    isProvisional: phone.permission === 'provisional',
    canAskAgain: phone.permission !== 'refused for good',
  }),
  askPermission() {
    phone.timesAsked += 1;
    if (phone.permission === 'unasked') phone.permission = 'granted';
    return push.readPermission();
  },
  token: async () => phone.token,
  setCategoryButton: async () => {},
  onTap: (listener) => void listeners.push(listener),
  onReceive(receiver) {
    receivers.add(receiver);
    return () => void receivers.delete(receiver);
  },
  takeLaunchTap() {
    const { launchTap } = phone;
    phone.launchTap = null;
    return launchTap;
  },
};
