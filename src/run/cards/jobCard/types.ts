import type { ScreenProps } from '@/app/navigation/routes';
import type { Job } from '@/jobs/job';
import type { CardSize } from '../cardSize';
import type { HomeJob } from '../../home/types';
import type { RunTimeRow } from '@/scheduling/runTimes';
import type { AcceptedBreak } from '@/timer/breaks';
import type { JobTimeVisit } from '@/jobs/times/recordedVisits';
import type { CardJob } from '../cardStatus';

type RunTiming = Pick<
  RunTimeRow,
  | 'start_min'
  | 'soonest_min'
  | 'calculated_window'
  | 'travel_time'
  | 'travel_distance_km'
  | 'from_home'
  | 'diagnostics'
  | 'overlap_warning'
>;

/** A job, with what its host knows of its time in the run, its payment and its crew. */
export interface RunJob
  extends
    Omit<Job, 'status'>,
    Partial<Omit<HomeJob, keyof Job>>,
    Partial<RunTiming>,
    Pick<CardJob, 'invoice' | 'stripe_payment_intent_id'> {
  status: HomeJob['status'];
  /** In a crew member's own run: somebody else leads this job. */
  isHelperOnly?: boolean;
  /** In a crew member's own run: the work that the card's title doesn't tell. */
  furtherWork?: string;
}

/** What the host does for the card. Most controls are hidden if their callback is left out. */
export interface JobCardCallbacks {
  onCompleteDone?: () => void;
  /** Called by the Invoice button. */
  onCompleteBill?: () => void;
  /** Until it settles, the card starts no other charge. */
  onCompleteCharge?: () => Promise<unknown>;
  /** With one of `SKIP_REASONS`. */
  onSkip?: (reason: string) => void;
  onNotesChange?: (notes: string, before: string) => void;
  onEdit?: () => void;
  onReschedule?: () => void;
  /** Called after the card has changed the job's fixed start time: the run's times must be worked out again. */
  onLockChanged?: () => void;
  /** Called after the client's missing phone or e-mail was added from within a message. */
  onContactSaved?: () => void;
  onMap?: () => void;
  /** Makes, reviews or opens the job's invoice. */
  onInvoice?: () => void;
  onFinishQuote?: () => void;
  /** Sets the job back to pending. */
  onUncomplete?: () => void;
  onDeleteJob?: () => void;
  onStart?: () => void;
  onStop?: () => void;
  /** Opens the job's times. */
  onTimeOverride?: () => void;
  /** The host's own menu for a closed job, in place of the card's. */
  onOpenMenu?: () => void;
  onMarkPaid?: () => void;
  /** Called when the card has opened its options for `openOptionsRequest`. */
  onOptionsOpened?: () => void;
}

export interface JobCardProps extends JobCardCallbacks {
  item: RunJob;
  /** "crew" in a crew member's own run: no money, and no way to the client's screen. */
  variant?: 'standard' | 'crew';
  cardSize?: CardSize;
  isOffline?: boolean;
  navigation?: Pick<ScreenProps<'Home'>['navigation'], 'navigate'>;
  /** The business's zone. */
  tzid?: string | null;
  /** Starts to drag the row, in a list that can be reordered. */
  drag?: () => void;
  enableDrag?: boolean;
  dragging?: boolean;
  /** The same as `dragging`, under the name that reorderable lists use. */
  isActive?: boolean;
  /** Leaves out notes, photos and most controls. */
  compact?: boolean;
  /** For the photo mark on cards of the smaller sizes. */
  photoCount?: number;
  /** The host's clock in milliseconds. A running timer shows a new time only when this changes. */
  nowTick?: number;
  automaticVisits?: readonly JobTimeVisit[];
  acceptedTimerBreaks?: readonly AcceptedBreak[];
  /** The card opens its options when it is first rendered with a value, and at each new value. */
  openOptionsRequest?: string | number | null;
}
