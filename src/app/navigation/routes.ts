import type { NativeStackScreenProps } from '@react-navigation/native-stack';
import type { BookingSeed } from '@/booking/types';
import { buildSettings } from '@/core/buildSettings';
import { sitePage } from '@/platform/sitePage';
import { PAGES } from './pageAddress';

interface FromAlert {
  /** A new value for each tap on an alert, so that a screen which is already open reacts again. */
  attentionEvent?: string;
}

/** The screens with the params that they read. Notifications and alerts open screens by these names. */
// A type, as the navigation library takes no interface here.
export type Routes = {
  Auth: { /** Fills the form. */ email?: string } | undefined;
  SignUp: { /** Fills the form. */ email: string; country: string } | undefined;
  Deactivated: undefined;
  ResetPassword: undefined;
  Onboarding: undefined;
  Home:
    | {
        /** Shows each crew member's progress, instead of the list of jobs. */
        homeView?: 'crew';
        filterDate?: string;
        openAddClient?: boolean;
        startFirstJobGuide?: boolean;
        bushData?: BookingSeed;
        openRescheduleJobId?: string;
        operatorFilter?: string | null;
        operatorName?: string;
        openDayClosure?: boolean;
      }
    | undefined;
  AdminHome: undefined;
  OperatorHome: ({ date?: string } & FromAlert) | undefined;
  Clients: ({ filter?: 'seasonal'; openImport?: string } & FromAlert) | undefined;
  ClientDetails: { clientId: string; tab?: 'messages'; scheduleQuoteId?: string } & FromAlert;
  ClientReplies: undefined;
  JobHistory:
    | ({
        tab?: 'payments';
        focus?: string;
        statusFilter?: 'all' | 'unpaid' | 'invoiced' | 'paid';
        clientSearch?: string;
        focusInvoiceId?: string;
        focusInvoiceSearch?: string;
        focusPaidJobId?: string;
        openInvoiceFor?: string;
        autoInvoiceJobId?: string;
      } & FromAlert)
    | undefined;
  Tax: undefined;
  /** Without a day, opens today, but a screen that is open already keeps its day. */
  Mileage: { day: string } | undefined;
  Calendar: undefined;
  Quotes: undefined;
  Seasonals: undefined;
  Expenses: undefined;
  BulkEmail: undefined;
  Settings: { section?: string; focusBank?: boolean } | undefined;
  SetupChecklist: undefined;
  BushJournal: undefined;
  TeamManagement: undefined;
  AdminDayClosure: { date?: string } | undefined;
  Timesheets: ({ tab?: 'requests' } & FromAlert) | undefined;
  MyHours: ({ date?: string } & FromAlert) | undefined;
  WhatCanTavrelDo: undefined;
  BankFeed: { entry?: 'sample'; focus?: string } | undefined;
  /** The next three are pages of our web site, at addresses of their own. */
  ImportClients: undefined;
  BuyTexts: undefined;
  DeleteAccount: undefined;
  Gallery: undefined;
};

export type RouteName = keyof Routes;

const HOMES: readonly string[] = ['Home', 'AdminHome', 'OperatorHome'] satisfies RouteName[];

export const isHomeRoute = (route: string): boolean => HOMES.includes(route);

export const headerHomeRoute = (isCrew: boolean) => (isCrew ? 'OperatorHome' : 'Home');

/** What the navigator gives a screen: `function ClientsScreen({ navigation, route }: ScreenProps<'Clients'>)`. */
export type ScreenProps<Route extends RouteName> = NativeStackScreenProps<Routes, Route>;

declare global {
  // oxlint-disable-next-line typescript/no-namespace -- so the navigation library learns the routes
  namespace ReactNavigation {
    interface RootParamList extends Routes {}
  }
}

const OFFICE_ROUTES = [
  'ResetPassword',
  'Onboarding',
  'Home',
  'AdminHome',
  'OperatorHome',
  'Clients',
  'ClientDetails',
  'ClientReplies',
  'JobHistory',
  'Tax',
  'Mileage',
  'Calendar',
  'Quotes',
  'Seasonals',
  'Expenses',
  'BulkEmail',
  'Settings',
  'SetupChecklist',
  'BushJournal',
  'TeamManagement',
  'AdminDayClosure',
  'Timesheets',
  'MyHours',
  'WhatCanTavrelDo',
  'BankFeed',
] as const satisfies RouteName[];

/** The routes that a member's navigator holds; no other can be opened. */
export function routesFor(role: string): readonly RouteName[] {
  if (role === 'deactivated') return ['Deactivated'];
  // Crew have these pages too: a page that isn't for the member says so. Phones don't have them, as a notification could
  // then open the page that sells text messages. App stores forbid links to purchases outside the store.
  const pages = sitePage.address() ? PAGES.values() : [];
  if (role === 'operator') {
    return ['ResetPassword', 'OperatorHome', 'MyHours', 'Settings', 'Mileage', ...pages];
  }
  return [...OFFICE_ROUTES, ...pages, ...(buildSettings.hasGallery() ? (['Gallery'] as const) : [])];
}
