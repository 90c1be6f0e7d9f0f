import type { PropertyBilling } from '@/clients/properties/propertyBilling';
import type { SearchableClient } from '@/clients/clientSearch';
import type { Row } from '@/core/database';
import type {
  COMPOSER_TEMPLATE_NAMES,
  MessageTemplateMap,
} from '../../../supabase/functions/_shared/templates/templateTypes';
import type { OwnWordsSent } from '../notify/bulkEmail';
import type { PickedTime, SendLaterOption } from '../notify/sendLater';
import type { TimedVisit } from '../notify/visitTimes';
import type { Reach } from './reach';

export type ComposerAudience = 'today' | 'week' | 'active' | 'seasonal' | 'all' | 'picked' | 'one';
export type ComposerChannel = 'email' | 'text';

/** The owner can save these in their own wording. */
export type SavableTemplateId = (typeof COMPOSER_TEMPLATE_NAMES)[number];
/** Written for each client, about their own visit. */
export type JobTextId = 'bookingConfirmText' | 'bookingRescheduleText' | 'dayBeforeText';
export type ComposerTemplateId = 'own' | 'blank' | 'booking' | SavableTemplateId | JobTextId;

export const STEP = { who: 0, what: 1, send: 2, result: 3 } as const;
export type ComposerStep = (typeof STEP)[keyof typeof STEP];

/** Who sends a text: the backend from its shared number, or the user from their phone. */
type TextRoute = 'server' | 'phone';

export type ComposerClient = SearchableClient &
  Pick<Row<'clients'>, 'id' | 'name' | 'phone' | 'email' | 'use_whatsapp'> & {
    /** Even if true, the client still gets notices of visits by e-mail. */
    isUnsubscribed?: boolean;
  };

export type ComposerJob = Pick<
  Row<'jobs'>,
  'id' | 'client_id' | 'scheduled_date' | 'status' | 'day_told_at' | 'service_type' | 'property_id'
>;

export interface ComposerOptions {
  /** If missing, the composer offers groups of clients. */
  clientId?: string | null;
  /** Shown at once, and used if the client can't be loaded. */
  knownContact?: ComposerClient;
  /** The property of the visit that the message is about. */
  propertyId?: string | null;
  defaultAudience?: ComposerAudience;
  initialChannel?: ComposerChannel;
  /** The day of the run; today if missing. */
  targetDate?: string;
  /** The "on my way" text. It may arrive after the sheet has opened. */
  onWayText?: string;
  /** The visit that `onWayText` is about, and its current arrival time ("HH:MM"). */
  onWayVisit?: { id: string; eta: string | null };
  /** The message is about the moved visits of `jobIds`. */
  isReschedule?: boolean;
  jobIds?: string[];
  /** By job id, the day from which a visit was moved. */
  previousDates?: Record<string, string>;
}

export interface ComposerResult {
  /** Clients without the phone or e-mail that the message needs. */
  unreachable: number;
  /** The result of an e-mail with the same words for all. Null for text messages, and for e-mails about bookings. */
  ownWords: OwnWordsSent | null;

  /** If true, the numbers below count visits. Otherwise, they count clients. */
  isBookingEmail: boolean;
  queued: number;
  unconfirmed: number;
  notQueued: number;
  recentlyNotified: number;

  /** Texts opened on the phone. */
  opened: number;
  serverSent: number;
  serverScheduled: number;
  /** Waiting for the hours in which texting is allowed. */
  serverHeld: number;
  /** Waiting for credits. */
  serverWaiting: number;
  /** Waiting, as a new business has a daily limit. */
  serverNextDay: number;
  /** The number of clients, by reason. */
  serverRefused: Record<string, number>;
}

interface ComposerData {
  clients: ComposerClient[];
  jobs: ComposerJob[];
  seasonalClientIds: ReadonlySet<string>;
  billing: PropertyBilling | null;
  /** The visits of the week's runs, to calculate the times. */
  runs: TimedVisit[];
  /** The arrival times if each run starts at the business's usual time: "HH:MM" by job id. */
  plannedTimes: Record<string, string>;
  /** The times to tell clients, by job id. */
  etas: Record<string, string>;
  /** Empty until the profile is loaded. */
  businessName: string;
  /** False if the business has no valid e-mail address to which clients could answer. */
  canAnswerMails: boolean;
  /** The postal address below e-mails that the business writes itself. Null outside the United States. */
  postalLine: string | null;
  savedTexts: MessageTemplateMap;
}

export interface ContactEditor {
  client: ComposerClient;
  input: string;
  status: 'editing' | 'saving' | 'failed' | 'closed';
}

export interface ComposerState extends ComposerData {
  options: ComposerOptions;
  isCrew: boolean;
  load: 'loading' | 'loaded' | 'failed';
  /** How many loads have begun. Only the last one counts. */
  loadCount: number;

  step: ComposerStep;
  furthestStep: ComposerStep;

  audience: ComposerAudience;
  channel: ComposerChannel;
  search: string;
  pickedClientIds: ReadonlySet<string>;
  selectedJobIds: ReadonlySet<string>;
  includeNotified: boolean;
  editor: ContactEditor | null;

  template: ComposerTemplateId;
  body: string;
  /** The user has typed since the template was chosen. */
  isTyped: boolean;
  isSavingTemplate: boolean;
  templateError: string | null;

  route: TextRoute;
  sendLater: SendLaterOption;
  picked: PickedTime;
  /** How many of the reachable clients' texts were opened on the phone. */
  position: number;
  /** "spent": messages may have been sent, so no more are sent until the composer opens again. */
  send: 'ready' | 'sending' | 'spent';
  error: string | null;
  result: ComposerResult | null;
}

export type Draft = ComposerState & Reach;

export interface ComposerStore {
  get: () => Draft;
  set: (patch: Partial<ComposerState>) => void;
  subscribe: (listener: () => void) => () => void;
}

export interface StepProps {
  store: ComposerStore;
  draft: Draft;
}
