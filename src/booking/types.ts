import type { ClientProperty } from '@/clients/properties/properties';
import type { Database } from '@/core/database';
import type { InvoiceStatus, ShownStatus } from '@/core/states';
import type { LineItem } from '@/invoicing/lines/lineItems';
import type { PricedLine } from '@/invoicing/lines/linesToBook';
import type { ServicePreset } from '@/invoicing/lines/ServiceSelector';
import type { Frequency } from '@/jobs/frequencies';
import type { Job } from '@/jobs/job';
import type { QuoteValidityChoice } from '@/invoicing/quotes/quoteValidity';
import type { MapPoint } from '@/scheduling/mapPoint';
import type { WorkloadJob } from '@/scheduling/quickAddWorkload';
import type { RouteDirection } from '@/scheduling/route';
import type { SlotOption } from '@/scheduling/slotOption';
import type { SeasonalQuoteTerms } from '../../supabase/functions/_shared/invoices/seasonTerms';
import type { QuickAddOrderReceipt } from './records/orderReceipt';
import type { PendingSeasonalBooking } from './records/pendingSeasonal';
import type { EndCondition } from '@/jobs/fields/endCondition';
import type { SeriesCandidate } from '@/jobs/series/clientSeries';

type Client = Database['public']['Tables']['clients']['Row'];

export type BookingClient = Pick<Client, 'id' | 'name'> & Partial<Client>;

/** What an offline note says about the job to book. */
export interface BookingSeed {
  id?: string;
  name?: string | null;
  address?: string | null;
  details?: string | null;
  service_type?: string | null;
}

export interface QuoteToBook {
  id: string;
  items: PricedLine[];
  notes?: string | null;
  /** The length of its work, if it was entered with the quote. */
  minutes?: number | null;
  status: InvoiceStatus;
  accepted_at: string | null;
  /** The client's additional address for which the quote was written. */
  propertyId?: string;
  /** The terms of an offered season whose first visit is to be booked. */
  seasonalTerms?: SeasonalQuoteTerms | null;
}

/** The props that set the wizard's mode are read only once, when it opens. */
export interface QuickAddProps {
  visible: boolean;
  /** Called when the wizard wants to be hidden, and once more when it has slid out. */
  onClose: () => void;
  /** The wizard has slid out: another modal may open now. */
  onClosed?: () => void;
  /** The work is booked, moved or quoted: the caller hides the wizard and reloads. */
  onSuccess: () => void;
  /** Not called for `jobToReschedule`. */
  onJobBooked?: (day: string, jobId?: string) => void;

  jobToReschedule?: Omit<Job, 'status'> & { status: ShownStatus };
  bushData?: BookingSeed;
  onBushJobSaved?: (noteId: string) => unknown;
  /** Skips the choice of the client. */
  initialClient?: BookingClient;
  /** The client's additional address that is selected until the user chooses another. */
  initialPropertyId?: string | null;
  initialQuote?: QuoteToBook;
  /** If earlier work is booked again, its price lines. */
  initialLines?: PricedLine[];
  initialMinutes?: number | null;
  /** One-off work that is billed on this invoice. */
  extraForInvoice?: { id: string; invoice_number: number | null };
  /** A new seasonal agreement. */
  seasonalMode?: boolean;
  startAsQuote?: boolean;
  /** If given, it gets the saved draft's id, and the wizard doesn't send the quote. */
  onQuoteDraftReady?: (quoteId: string) => unknown;
  /** Given while the first-job guide is running. */
  onSkipGuide?: () => void;
  onBulkImport?: () => void;

  viewingDate?: string;
  dayStartTime?: string;
  country?: string;
  timezone?: string;
}

export type WizardStep =
  | 'client'
  | 'service'
  | 'frequency'
  | 'crew'
  | 'date'
  | 'time'
  | 'seasonEnd'
  | 'review';

export type QuoteStage = 'visit_choice' | 'visit_done' | 'delivery' | 'processing' | 'done';

type SeriesCheckState = 'loading' | 'ready' | 'unknown';

/** An active member of a team of several. */
export interface CrewMember {
  user_id: string;
  display_name: string | null;
  isOffice?: boolean;
}

export interface CrewHome extends CrewMember {
  homePos?: MapPoint;
}

/** A member whose run the crew and date steps score. */
export interface CrewOption {
  userId: string;
  displayName: string | null;
  isOffice?: boolean;
  homePos?: MapPoint;
}

interface WorkState {
  /** The booking's id. A repeat with the same id can't book twice. */
  bookingId: string;
  /** The service that was last sent with `bookingId`. Its job may be saved even if the backend's response got lost. */
  sentService: string | null;
  client: BookingClient | null;
  serviceName: string;
  /** In minutes, as typed. */
  duration: string;
  /** The note for this visit or quote. */
  notes: string;
  /** The description that the chosen service or quote has put into `notes`. */
  serviceNotes: string;
  lines: LineItem[];
  presets: ServicePreset[];
  /** The client's note for all visits, as edited. */
  clientNote: string;
  /** Null until it is read. */
  loadedClientNote: string | null;
  /** The client's additional addresses. */
  properties: ClientProperty[];
  /** The address from a resumed draft, used until the client's addresses are read. */
  resumedProperty: ClientProperty | null;
  /** Null is the client's own address. May be set before the addresses are read. */
  selectedLocationId: string | null;
  /** The accepted quote that is being booked. */
  selectedQuoteId: string | null;
  /** The offline note that this booking comes from. */
  bushNoteId: string | null;

  frequency: Frequency | null;
  /** The service's usual frequency. */
  defaultFrequency: Frequency | null;
  /** The client's own frequency, which outranks the service's. Null once they have a series. */
  clientFrequency: Frequency | null;
  isOneOff: boolean;
  endCondition: EndCondition | null;
  seasonal: boolean;
  billingDay: 1 | 15;
  /** The season's last day. */
  finish: string | null;
}

interface DayState {
  /** Both lists are empty for a team of one. */
  operators: CrewMember[];
  crewHomes: CrewHome[];
  /** True even if the team couldn't be read. */
  crewReady: boolean;
  assignedTo: string | null;
  homePos: MapPoint | undefined;
  routeDirection: RouteDirection | undefined;

  date: string;
  /** What was today when the wizard opened, or when the owner last tapped a date. */
  dateChosenOn: string;
  /** When the run begins, "07:30". */
  dayStart: string;
  /** True even if the day couldn't be read. */
  dayReady: boolean;
  /** The day can't be checked. So the job goes last, and the order of the day's other jobs isn't changed. */
  scheduleUnavailable: boolean;
  dayCapacityMinutes: number;
  /** The jobs of all members, without a visit that is being moved. */
  dayJobs: WorkloadJob[];
  /** The jobs among which the new one is placed: with a crew, the chosen member's and unassigned ones. */
  existingJobs: WorkloadJob[];
  slotOptions: SlotOption[];
  selectedSlot: SlotOption | null;
  suggestedSlotKey: string | null;
  manualTimeEnabled: boolean;
  manualTimeText: string;
  /**
   * The owner accepts that the first visit isn't at the agreed time. The store resets this when another slot is
   * selected.
   */
  acknowledged: boolean;
}

/** The checks for an existing series: one at the time step, one at a season's review. */
interface SeriesState {
  seriesCandidate: SeriesCandidate | null;
  seriesCheck: SeriesCheckState;
  seriesChoice: 'move' | 'add' | null;
  seriesRetries: number;
  /** A series was moved only in part, and couldn't be moved back. This wizard can't confirm anything more. */
  seriesMoveNeedsReview: boolean;

  seasonalSeriesNotice: string | null;
  seasonalSeriesCheck: SeriesCheckState;
  seasonalSeriesChoice: 'add' | null;
  seasonalCheckedVisitId: string | null;
  seasonalSeriesRetries: number;
}

/** "texting": the text is in the phone's messaging app, and isn't known to be sent. */
export type QuoteSending = 'sent' | 'waiting' | 'texting';

interface QuoteState {
  isQuote: boolean;
  isSeasonalQuote: boolean;
  /** Shown in place of the step. */
  quoteStage: QuoteStage | null;
  quoteStatusText: string;
  /** `sending` is null when the quote was only saved. */
  quoteResult: { pdfUrl: string | null; sending: QuoteSending | null; downloaded: boolean } | null;
  quoteValidity: QuoteValidityChoice;
  /** The id of the quote to be made, the same in every try. */
  newQuoteId: string;
  /** The draft that was saved for a site visit, and can be sent later. */
  createdQuote: { id: string; invoiceNumber: number | null; shareToken: string } | null;
  /** Set while the wizard books the site visit for `createdQuote`. */
  siteVisit: { quoteId: string; invoiceNumber: number | null } | null;
  siteVisitMinutes: number;
  siteVisitBusy: boolean;
  siteVisitDone: { when: string } | null;
}

/** What an earlier booking, or this one, has left to finish. */
interface RecoveryState {
  /** No step is shown and nothing is booked until the phone's records are read. */
  recoveryLoad: 'loading' | 'ready' | 'error';
  /** Clear it with `rememberOrderReceipt`. Until then, the store stays on the time step. */
  orderReceipt: QuickAddOrderReceipt | null;
  pendingSeasonal: PendingSeasonalBooking | null;
  /** The unfinished bookings that the wizard found when it opened. */
  leftovers: {
    orderReceipt: QuickAddOrderReceipt | null;
    pendingSeasonal: PendingSeasonalBooking | null;
  } | null;
  /** The owner may clear the phone's record of a booking, as it can't be read or finished. */
  recoveryDismissable: boolean;
  finalizationFailure: 'refused' | 'missing' | null;
  /** Whether this wizard keeps a draft on the phone. */
  draftEligible: boolean;
  draftOfferPending: boolean;
}

export interface WizardState extends WorkState, DayState, SeriesState, QuoteState, RecoveryState {
  step: WizardStep;
  /** True while `whileSaving` runs. */
  saving: boolean;
  /** Shown inside the time and review steps. */
  stepMessage: string | null;
  /** Shown above the step. */
  bannerNotice: string | null;
}

export interface WizardStore {
  get: () => WizardState;
  set: (patch: Partial<WizardState>) => void;
  subscribe: (listener: () => void) => () => void;
}

/**
 * One opening of the wizard. The next one is another object with a fresh store, so work that ends late can't
 * touch it.
 */
export interface Wizard {
  store: WizardStore;
  /**
   * The props that set the mode never change; the others are the caller's latest. `onJobBooked`, `onSuccess`, `onClose`
   * and `onQuoteDraftReady` do nothing while a later opening is shown.
   */
  readonly props: QuickAddProps;
  /** Changes at each opening and closing. */
  opening: () => number;
  /** False for good once this opening is closed. */
  isOpen: () => boolean;
}
