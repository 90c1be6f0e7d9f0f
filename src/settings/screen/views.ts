import type { TextKey } from '@/i18n/messages';

/** The views that the settings open in place of their list. */
const SETTINGS_VIEWS = [
  'profile',
  'team',
  'hours',
  'routes',
  'services',
  'timers',
  'paid',
  'banktax',
  'invoicing',
  'alerts',
  'messaging',
  'language',
  'appearance',
  'accountant',
  'export',
] as const;
export type SettingsView = (typeof SETTINGS_VIEWS)[number];

/** "index" is the list itself. */
export type CurrentView = SettingsView | 'index';

/** Other names for the views in links. */
const SETTINGS_VIEW_ALIASES = {
  profile: 'profile',
  work: 'hours',
  payments: 'paid',
  notifications: 'alerts',
  team: 'team',
  account: 'index',
} as const satisfies Record<string, CurrentView>;

export const VIEW_TITLES: Record<CurrentView, TextKey> = {
  index: 'settings.title',
  profile: 'settings.rowProfile',
  team: 'settings.team',
  hours: 'settings.rowHours',
  routes: 'settings.rowRoutes',
  services: 'settings.rowServices',
  timers: 'settings.rowTimers',
  paid: 'settings.rowGettingPaid',
  banktax: 'settings.rowBankTax',
  invoicing: 'settings.rowInvoicing',
  alerts: 'settings.rowAlerts',
  messaging: 'settings.rowMessaging',
  language: 'settings.language',
  appearance: 'phase10.appearance',
  accountant: 'settings.rowAccountant',
  export: 'settings.rowExport',
};

const isView = (name: string): name is SettingsView => (SETTINGS_VIEWS as readonly string[]).includes(name);
const isAlias = (name: string): name is keyof typeof SETTINGS_VIEW_ALIASES =>
  Object.hasOwn(SETTINGS_VIEW_ALIASES, name);

/** The view that a link from another screen names; null if there is none. */
export function deepLinkView(section: string, focusBank = false): CurrentView | null {
  if (section === 'payments' && focusBank) return 'banktax';
  if (isView(section)) return section;
  return isAlias(section) ? SETTINGS_VIEW_ALIASES[section] : null;
}

/** A row of the list, which opens its view or does something by itself. The profile has a card instead. */
export type RowKey =
  | Exclude<SettingsView, 'profile'>
  | 'bankfeeds'
  | 'update'
  | 'password'
  | 'ai'
  | 'debug'
  | 'delete';

interface Group {
  titleKey: TextKey;
  rows: readonly RowKey[];
}

export const SETTINGS_GROUPS = {
  business: { titleKey: 'settings.groupBusiness', rows: ['team'] },
  work: { titleKey: 'settings.groupWork', rows: ['hours', 'routes', 'services', 'timers'] },
  money: { titleKey: 'settings.groupMoney', rows: ['paid', 'banktax', 'bankfeeds', 'invoicing'] },
  notifications: { titleKey: 'settings.groupNotifications', rows: ['alerts', 'messaging'] },
  app: { titleKey: 'settings.groupApp', rows: ['update', 'language', 'appearance'] },
  account: {
    titleKey: 'settings.groupAccount',
    rows: ['password', 'accountant', 'export', 'ai', 'debug', 'delete'],
  },
} satisfies Record<string, Group>;

export interface ViewProps {
  onShow: (view: SettingsView) => void;
}
