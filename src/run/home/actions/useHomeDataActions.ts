/*
 * Binds the day's store, its reload and the order saver into one object of actions for the home
 * screen. Most actions hand the same `home` bundle to a function of a sibling module, which does
 * the work; `persistOrder` comes straight from the saver. The object stays the same until `store`,
 * `reload` or `orders` changes.
 */
import { useMemo } from 'react';
import { toastError } from '@/core/dialogs';
import { t } from '@/i18n/messages';
import type { DayStore } from '../day/dayStore';
import { createMarkComplete, markAllComplete } from './complete';
import {
  applyTimerStep,
  autoCloseOnNavigate,
  overrideJobTime,
  publishTimerSteps,
  startJob,
  stopJob,
} from './jobTimer';
import type { OrderSaver } from './orderSaver';
import { completeSeasonal } from './seasonalVisit';
import { skipJob } from './skip';
import { changeNote } from './taps';
import type { HomeActions, HomeDay } from './types';

interface Params {
  store: DayStore;
  reload: () => Promise<void>;
  orders: OrderSaver;
}

export function useHomeDataActions({ store, reload, orders }: Params): HomeActions {
  return useMemo<HomeActions>(() => {
    const home: HomeDay = { store, reload, completeSeasonal: (job) => completeSeasonal(store, job) };
    return {
      persistOrder: orders.persistOrder,
      markComplete: createMarkComplete(home),
      markAllComplete: (ids) => markAllComplete(home, ids),
      skipJob: (id, reason) => skipJob(home, id, reason),
      // After the toast the promise resolves, so a caller that awaits it, such as a card's tap,
      // sees no failure and shows no second message.
      updateJobNotes: (id, notes, before) =>
        // The user must know if the phone couldn't store the note.
        changeNote(home, id, notes, before).catch(() => toastError(t('common.offlineSaveFailed'))),
      startJob: (id) => startJob(home, id),
      stopJob: (id) => stopJob(home, id),
      applyTimerStep: (step) => applyTimerStep(home, step),
      publishTimerSteps: (steps) => publishTimerSteps(home, steps),
      autoCloseOnNavigate: (id) => autoCloseOnNavigate(home, id),
      overrideJobTime: (id, started_at, completed_at) => {
        // Looked up at each call, so the reason isn't fixed when the memo is built.
        const edit_reason = t('dayClosure.editReasonTimeAdjusted');
        return overrideJobTime(home, id, { started_at, completed_at, edit_reason }, 'admin');
      },
    };
  }, [store, reload, orders]);
}
