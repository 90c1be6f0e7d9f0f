import type { SlotOption } from '@/scheduling/slotOption';

/** The switch and the field with which the visit is locked at a time. */
export interface ManualTime {
  enabled: boolean;
  text: string;
  onToggle: () => void;
  onChange: (text: string) => void;
  error?: string | null;
  notice?: string | null;
  /** These texts replace the step's own. */
  label?: string;
  hint?: string;
}

/** The client agreed to a time that the selected slot doesn't keep. */
export interface AgreedTimeClash {
  clientName: string;
  /** "~09:00" */
  agreedLabel: string;
  /** "~10:30". Null for a slot without a start. */
  slotLabel: string | null;
  acknowledged: boolean;
  onAcknowledge: () => void;
}

/** Shown if the client already has a series of this service, or while that isn't known. */
export interface SeriesGuard {
  state: 'loading' | 'unknown' | 'ready';
  /** Describes the series that was found. */
  notice?: string | null;
  choice: 'move' | 'add' | null;
  allowMove?: boolean;
  /** Explains what a move does. Shown once it is chosen. */
  moveEffect?: string;
  onMove?: () => void;
  onAdd: () => void;
  onKeep: () => void;
  onRetry: () => void;
}

export interface StepTimeProps {
  date?: string;
  /** The figures of the jobs among which the visit is placed. */
  existingJobCount?: number;
  existingJobRevenue?: number;
  existingJobMinutes?: number;
  scheduleLoading?: boolean;
  /** The times can't be checked against the day's other jobs now. The visit is booked without that check. */
  scheduleError?: boolean;
  onRetrySchedule?: () => void;

  /** In the order in which they are shown. */
  slotOptions: readonly SlotOption[];
  /** The address of the job beside each slot, by the slot's key. */
  slotAddresses?: Readonly<Record<string, string>>;
  selectedSlot: SlotOption | null;
  suggestedSlotKey?: string | null;
  setSelectedSlot: (slot: SlotOption) => void;

  operators?: readonly { user_id: string; display_name: string | null }[];
  assignedTo?: string | null;
  /** Without it, the step offers no choice of the crew member. */
  setAssignedTo?: (userId: string) => void;

  manualTime?: ManualTime;
  agreedTime?: AgreedTimeClash;
  seriesGuard?: SeriesGuard;
  /** For a visit that is moved and has no length. */
  missingRescheduleLength?: { value: string; onChange: (text: string) => void };

  onConfirm: () => void;
  confirmLabel?: string;
  onBack: () => void;
  /** The booking is being saved. */
  loading?: boolean;
  error?: string | null;
  /** The job is saved, but its booking isn't finished: the step only offers a retry. */
  recoveringSavedBooking?: boolean;
}
