import type { ReactElement, ReactNode } from 'react';
import type { RunCards } from '../cards/useRunCards';
import type { Deleting } from '../deleting/useDeleting';
import type { DayCounts } from '../money/dayCounts';
import type { RunRow } from '@/scheduling/dayRun';
import type { HomeScope } from '../scope';
import type { HomeView, StatusTab } from '../types';
import type { PickPerson } from './people';
import type { OptionsRequest } from './useOpenOptions';

export interface RunListProps {
  scope: HomeScope;
  /** Stands above the tabs, and scrolls away with the list. */
  header: ReactElement;
  /** Floats over the list, clear of the bar at its foot. */
  children?: ReactNode;

  view: HomeView;
  onView: (view: HomeView) => void;
  tab: StatusTab;
  onTab: (tab: StatusTab) => void;
  onPick: PickPerson;

  displayRun: readonly RunRow[];
  counts: Pick<DayCounts, 'pendingJobs' | 'completedTodayJobs'>;
  cards: RunCards;
  deleting: Deleting;
  optionsRequest: OptionsRequest | null;
  /** Null until they are counted. */
  activeClientCount: number | null;
  isGuideActive: boolean;

  onAddClient: () => void;
  onUndoVisit: (id: string) => void;
  onMarkAllStopsDone: () => void;
  onUndoAllStops: () => void;
  /** Opens the move flow with these stops ticked. */
  onMoveStops?: (ids: string[]) => void;
  /** Opens the review of work that is still to be invoiced. */
  onReviewInvoices: () => void;
  /** Opens the assign flow for a member's jobs, or for the unassigned jobs (null). */
  onAssign?: (id: string | null, name: string) => void;
}
