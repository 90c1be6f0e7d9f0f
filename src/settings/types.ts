import type { Row } from '@/core/database';
import type { TextKey } from '@/i18n/messages';
import type { InstructionErrors, PaymentInstructions } from '@/invoicing/howToPay/instructions';
import type { AccountDefault } from '../../supabase/functions/_shared/invoices/sendChannels';
import type { MessageTemplateMap } from '../../supabase/functions/_shared/templates/templateTypes';

type Profile = Row<'profiles'>;

/** The owner's `profiles` row as it is edited. Each field has its column's name. */
export interface ProfileForm {
  full_name: string;
  phone: string;
  email: string;
  business_name: string;
  business_abn: string;
  logo_url: string | null;
  home_address: string;
  home_lat: number | null;
  home_lng: number | null;
  country: string;
  daily_goal: string;
  bank_name: string;
  bank_bsb: string;
  bank_account: string;
  pay_id: string;
  show_bank_on_invoices: boolean;
  payment_instructions: PaymentInstructions;
  stripe_onboarded: boolean;
  stripe_platform: Profile['stripe_platform'];
  default_autopay_limit: string;
  default_pass_fees: boolean;
  referral_fee_credits: number;
  is_gst_registered: boolean;
  custom_tax_rate: string;
  secondary_tax_label: string;
  secondary_tax_rate: string;
  gst_accounting_basis: Profile['gst_accounting_basis'];
  bas_cycle: Profile['bas_cycle'];
  optimize_direction: NonNullable<Profile['optimize_direction']>;
  auto_clustering_enabled: boolean;
  default_helper_id: string | null;
  reminder_enabled: boolean;
  reminder_cadence: Profile['reminder_cadence'];
  reminder_schedule_days: number[];
  reminder_operator_notify_day: number;
  push_enabled: boolean;
  notify_updates: boolean;
  notify_payment_reminders: boolean;
  notify_crew_alerts: boolean;
  sms_copy_to_clipboard: boolean;
}

export type WorkSchedule = Row<'user_schedules'>;

/** One weekday as it is edited; Sunday is 0. */
export interface ScheduleDay {
  day_of_week: number;
  is_active: boolean;
  max_minutes: number;
  start_time: string;
  /** The working hours, as the owner types them. */
  hours: string;
}

/** The working week and the morning briefing as they are edited. */
export interface WeekForm {
  /** Start of day, as typed. */
  startTime: string;
  /** The standard daily limit, as typed. */
  defaultHours: string;
  useCustomSchedule: boolean;
  /** Always seven days. */
  userSchedule: ScheduleDay[];
  briefingEnabled: boolean;
  briefingTime: string;
}

/** What the last save found wrong in these fields. */
export interface FieldErrors {
  business_name?: TextKey;
  email?: TextKey;
  payment_instructions: InstructionErrors;
}

export interface SettingsState extends WeekForm {
  profile: ProfileForm;
  errors: FieldErrors;

  /** The row as last loaded or saved. Null until a load has succeeded. */
  row: Profile | null;
  services: Row<'user_services'>[];
  /** Clients that aren't archived. */
  clientCount: number | null;
  /** Whether the stored instructions tell clients a way to pay. */
  howToPayUsable: boolean;
  /** Whether cards are swapped for PayTo. Null hides the switch. */
  cardSwap: boolean | null;
  /** Whether online payments are accepted. Null hides the switch. */
  onlinePayments: boolean | null;
  templates: MessageTemplateMap;
  templatesReady: boolean;
  canEditTemplates: boolean;
  /** Null hides the row. */
  quoteTerms: { text: string; requireSignature: boolean } | null;
  /** Null: no expiry. Undefined hides the row. */
  quoteValidDays?: number | null;
  /** Null: automatic. Undefined hides the row. */
  invoiceDelivery?: AccountDefault | null;

  /** The first load has ended, well or not. */
  hasLoadedOnce: boolean;
  /** Why the last load failed, in words, or empty. */
  failure: string;
  isSaving: boolean;
  /** Rises each time "All changes saved" should appear. */
  savedBanners: number;
}

export interface SettingsStore {
  get: () => SettingsState;
  subscribe: (listener: () => void) => () => void;

  /** Never throws: a failure is shown. */
  fetchInitialData: () => Promise<void>;
  /** Saves now, or joins the save that is running. Never throws. */
  runSettingsSave: () => Promise<void>;
  /** Saves all waiting edits. Returns false when that failed, after telling the user. */
  saveAll: () => Promise<boolean>;
  /** Call it when a view or screen closes. Begins to save, and tells the user if a field prevents that. */
  leave: () => void;
  /** Whether edits wait to be saved. They wait in memory: if the app is closed, they are lost. */
  isDirty: () => boolean;
  markSettingsDirty: () => void;
  showSavedBanner: () => void;

  editProfile: (change: ProfileForm | ((old: ProfileForm) => ProfileForm)) => void;
  setStartTime: (text: string) => void;
  setDefaultHours: (text: string) => void;
  setUseCustomSchedule: (isOn: boolean) => void;
  setBriefingEnabled: (isOn: boolean) => void;
  setBriefingTime: (text: string) => void;
  updateScheduleDay: <Field extends 'hours' | 'is_active'>(
    day: number,
    field: Field,
    value: ScheduleDay[Field],
  ) => void;

  /**
   * Call it with the stored columns after a separate save, such as that of the logo, a switch or a service. The columns
   * don't count as edits, and a load that began earlier doesn't bring old values back.
   */
  noteSaved: (columns?: Partial<Profile>) => void;
}
