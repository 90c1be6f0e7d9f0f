import { useMemo, useState } from 'react';
import type { BookingSeed } from '@/booking/types';
import type { MovedVisitNotice, MoveEntry } from '@/bulk/move/types';
import type { Worker } from '@/bulk/assign/types';
import type { HomeJob } from './types';

interface Open {
  quickAddVisible: boolean;
  editModalVisible: boolean;
  /** The flow that moves jobs, for rain or any other reason. */
  rainModalVisible: boolean;
  moveEntry: MoveEntry;
  movePreselectIds?: string[];
  dayClosureVisible: boolean;
  /** The review that charges or invoices finished work that nobody has billed. */
  bulkReviewVisible: boolean;
  addWorkerVisible: boolean;
  changeFrequencyVisible: boolean;
  assignVisible: boolean;
  /** Whose jobs the assign flow ticks at the start. */
  assignFrom?: Worker;
  notifyVisible: boolean;
  /** The visits that clients are told of. If undefined, the upcoming ones. */
  movedVisits?: MovedVisitNotice[];
  /** Has no effect: the wizard lists the same visits for any day. */
  notifyDate?: string;
  selectedJobForEdit: HomeJob | null;
  jobToReschedule: HomeJob | null;
  bushData: BookingSeed | null;
  /** The job for which a maps app is being chosen. */
  mapJob: HomeJob | null;
}

// Values that aren't listed here stay, as a modal still shows them while it closes.
const CLOSED = {
  quickAddVisible: false,
  editModalVisible: false,
  rainModalVisible: false,
  dayClosureVisible: false,
  bulkReviewVisible: false,
  addWorkerVisible: false,
  changeFrequencyVisible: false,
  assignVisible: false,
  notifyVisible: false,
  mapJob: null,
};

function operationsOn(change: (next: Partial<Open>) => void) {
  const setter =
    <Key extends keyof Open>(key: Key) =>
    (value: Open[Key]) =>
      change({ [key]: value });
  return {
    setQuickAddVisible: setter('quickAddVisible'),
    setEditModalVisible: setter('editModalVisible'),
    setRainModalVisible: setter('rainModalVisible'),
    setDayClosureVisible: setter('dayClosureVisible'),
    setBulkReviewVisible: setter('bulkReviewVisible'),
    setAddWorkerVisible: setter('addWorkerVisible'),
    setChangeFrequencyVisible: setter('changeFrequencyVisible'),
    openAssignFlow: (assignFrom?: Worker) => change({ assignVisible: true, assignFrom }),
    closeAssignFlow: () => change({ assignVisible: false }),
    openNotify: (movedVisits?: MovedVisitNotice[]) =>
      change({ notifyVisible: true, movedVisits, notifyDate: undefined }),
    openNotifyFor: (notifyDate: string) =>
      change({ notifyVisible: true, movedVisits: undefined, notifyDate }),
    closeNotify: () => change({ notifyVisible: false }),
    setSelectedJobForEdit: setter('selectedJobForEdit'),
    setJobToReschedule: setter('jobToReschedule'),
    setBushData: setter('bushData'),
    setMapJob: setter('mapJob'),
    openMoveFlow: (moveEntry: MoveEntry, movePreselectIds?: string[]) =>
      change({ rainModalVisible: true, moveEntry, movePreselectIds }),
    closeAllModals: () => change(CLOSED),
    openReschedule: (job: HomeJob) =>
      change({ ...CLOSED, quickAddVisible: true, jobToReschedule: job, bushData: null }),
    /** Don't pass it to `onPress` directly: the press event would become `bushData`. */
    openQuickAdd: (bushData: BookingSeed | null = null) =>
      change({ ...CLOSED, quickAddVisible: true, jobToReschedule: null, selectedJobForEdit: null, bushData }),
  };
}

export type HomeModals = Open & ReturnType<typeof operationsOn>;

export function useHomeModals(): HomeModals {
  const [open, setOpen] = useState<Open>({
    ...CLOSED,
    moveEntry: 'rain',
    selectedJobForEdit: null,
    jobToReschedule: null,
    bushData: null,
  });
  const [operations] = useState(() => operationsOn((next) => setOpen((before) => ({ ...before, ...next }))));
  return useMemo(() => ({ ...open, ...operations }), [open, operations]);
}
