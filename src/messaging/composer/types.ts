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

/** The owner can save these in words of their own. */
export type SavableTemplateId = (typeof COMPOSER_TEMPLATE_NAMES)[number];
/** These are written for each client, about their own visit. */
export type JobTextId = 'bookingConfirmText' | 'bookingRescheduleText' | 'dayBeforeText';
export type ComposerTemplateId = 'own' | 'blank' | 'booking' | SavableTemplateId | JobTextId;

export const STEP = { who: 0, what: 1, send: 2, result: 3 } as const;
export type ComposerStep = (typeof STEP)[keyof typeof STEP];

/** Who sends a text: the backend from its shared number, or the user from their phone. */
type TextRoute = 'server' | 'phone';

export type ComposerClient = SearchableClient &
  Pick<Row<'clients'>, 'id' | 'name' | 'phone' | 'email' | 'use_whatsapp'> & {
    /** Wants no e-mails in the business's own words. */
    isUnsubscribed?: boolean;
  };

export type ComposerJob = Pick<
  Row<'jobs'>,
  'id' | 'client_id' | 'scheduled_date' | 'status' | 'day_told_at' | 'service_type' | 'property_id'
>;

/** What the opener says. */
export interface ComposerOptions {
  /** Without a client the composer offers groups of clients. */
  clientId?: string | null;
  /** Is shown at once, and stands in when the client can't be loaded. */
  knownContact?: ComposerClient;
  /** The address of the visit that the message is about. */
  propertyId?: string | null;
  defaultAudience?: ComposerAudience;
  initialChannel?: ComposerChannel;
  /** The day of the run; today without one. */
  targetDate?: string;
  /** Ready to be sent. It may arrive after the sheet has opened. */
  onWayText?: string;
  /** The visit of which that text tells, and its start ("HH:MM") in the run as it now goes. */
  onWayVisit?: { id: string; eta: string | null };
  /** The message is about the moved visits of `jobIds`. */
  isReschedule?: boolean;
  jobIds?: string[];
  /** By job id, the day from which a visit was moved. */
  previousDates?: Record<string, string>;
}

export interface ComposerResult {
  /** Clients without a phone or an e-mail. */
  unreachable: number;
  /** Of e-mails that aren't about a booking. */
  ownWords: OwnWordsSent | null;

  /** Booking e-mails count visits, all other messages count clients. */
  isBookingEmail: boolean;
  queued: number;
  unconfirmed: number;
  notQueued: number;
  recentlyNotified: number;

  /** Texts handed to the phone. */
  opened: number;
  serverSent: number;
  serverScheduled: number;
  /** Until the hours in which texting is allowed. */
  serverHeld: number;
  /** Until there are credits. */
  serverWaiting: number;
  /** A new business can't send them today. */
  serverNextDay: number;
  /** How many clients, by reason. */
  serverRefused: Record<string, number>;
}

interface ComposerData {
  clients: ComposerClient[];
  jobs: ComposerJob[];
  seasonalClientIds: ReadonlySet<string>;
  billing: PropertyBilling | null;
  /** The whole runs of the week, from which the times are counted. */
  runs: TimedVisit[];
  /** By job id, "HH:MM", as planned from the day's start. */
  plannedTimes: Record<string, string>;
  /** Those that clients can be told. */
  etas: Record<string, string>;
  /** Empty until the profile is loaded. */
  businessName: string;
  /** Not those of an owner whose address Apple hides. */
  canAnswerMails: boolean;
  /** Ends e-mails in its own words, in the United States. */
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
  /** How many of the reachable clients have had their text handed to the phone. */
  position: number;
  /** "spent": something may have gone, so this opening sends no more. */
  send: 'ready' | 'sending' | 'spent';
  error: string | null;
  result: ComposerResult | null;
}

/** The state, with all that follows from it. */
export type Draft = ComposerState & Reach;

export interface ComposerStore {
  get: () => Draft;
  set: (patch: Partial<ComposerState>) => void;
  subscribe: (listener: () => void) => () => void;
}

/** What each step of the sheet is given. */
export interface StepProps {
  store: ComposerStore;
  draft: Draft;
}
