import { useRef, useState } from 'react';
import { useLoad } from '@/app/ui/useLoad';
import { useBusy } from '@/app/ui/useOneAtATime';
import { useStableCallback } from '@/app/ui/useStableCallback';
import { confirmDialog } from '@/core/dialogs';
import { messageOf } from '@/core/net';
import { t, type TextKey } from '@/i18n/messages';
import { stopId } from '@/utils/mileage/phoneStops';
import type { MileageContext, MileageTrip } from '@/utils/mileage/records';
import { formatTimeOfDay } from '@/utils/mileage/timeOfDay';
import type { PhoneStop } from '@/utils/mileage/tripStops';
import { addManualTrip, deleteTrip, editTrip } from '@/utils/mileage/tripWrites';
import type { TripPlace } from '../places/tripPlace';
import { loadRememberedStops, markStopTripAdded, stopsNear } from '../stopSuggestions';
import { distanceText, startingTripForm, readTripForm, type TripForm, tripText, withPlace } from './tripForm';
import { useRoadDistance } from './useRoadDistance';

export interface TripFormInput {
  /** The id for a new trip. Saving again with the same id adds no second trip. */
  id: string;
  ctx: MileageContext;
  trip: MileageTrip | null;
  initialDate: string;
  onSaved: () => void;
}

export interface OpenedPlacePicker {
  end: 'from' | 'to';
  number: number;
  /** The distance in the form when the picker opened */
  distance: string;
}

export function useTripForm({ id, ctx, trip, initialDate, onSaved }: TripFormInput) {
  const [form, setForm] = useState(() => startingTripForm(ctx, trip, initialDate));
  const [problem, setProblem] = useState<TextKey | null>(null);
  const [hasFailed, setFailed] = useState(false);
  const [isBusy, whileBusy] = useBusy();
  const change = (fields: Partial<TripForm>) => setForm((before) => ({ ...before, ...fields }));
  const road = useRoadDistance({
    from: form.from.point,
    to: form.to.point,
    isKnown: !!form.distance,
    onFound: (miles) => changeDistance(distanceText(miles, ctx)),
  });
  /** The distance was typed or found before one of the trip's places changed. */
  const [isDistanceOld, setDistanceOld] = useState(false);
  const hasPoints = !!form.from.point && !!form.to.point;

  function changeDistance(distance: string): void {
    setDistanceOld(false);
    change({ distance });
  }

  const [picking, setPicking] = useState<OpenedPlacePicker | null>(null);
  const openings = useRef(0);
  /** For the trip's start and end: `pick` ignores places from pickers with this `number`, or a lower one. */
  const chosenIn = useRef({ from: 0, to: 0 });

  function openPicker(end: OpenedPlacePicker['end']): void {
    openings.current += 1;
    setPicking({ end, number: openings.current, distance: form.distance });
  }

  // A tapped address may arrive late, even after the picker has closed. A place or distance that the user has entered
  // since then is kept.
  const pick = useStableCallback(({ end, number, distance }: OpenedPlacePicker, place: TripPlace) => {
    setPicking((current) => (current?.number === number ? null : current));
    if (number <= chosenIn.current[end]) return;
    chosenIn.current[end] = number;
    if (form.distance === distance) {
      if (place.point) road.release();
      if (distance && form[end].label) setDistanceOld(true);
    }
    setForm((before) => withPlace(before, end, place, trip?.source === 'auto'));
    if (end === 'to') setTakenStop(null);
  });

  const { data: remembered = [] } = useLoad(async () => (trip ? [] : loadRememberedStops(ctx)), [ctx, trip]);
  const [refused, setRefused] = useState<string[]>([]);
  const [takenStop, setTakenStop] = useState<PhoneStop | null>(null);
  const suggestions = takenStop
    ? []
    : stopsNear(
        remembered.filter((stop) => !refused.includes(stopId(stop))),
        form.to.point,
      );

  function takeStop(stop: PhoneStop): void {
    setTakenStop(stop);
    change({ date: stop.date, time: formatTimeOfDay(stop.startedAt, ctx.tz) });
    if (form.from.label || !ctx.start) return;
    chosenIn.current.from = openings.current;
    road.release();
    change({ from: ctx.start });
  }

  /** The form stays open if the task returns false. */
  const write = (task: () => Promise<boolean | void>) =>
    whileBusy(async () => {
      setProblem(null);
      try {
        if ((await task()) === false) return;
      } catch (failure) {
        setFailed(true);
        const isDuplicate = messageOf(failure) === 'mileage_duplicate_leg';
        return setProblem(isDuplicate ? 'mileage.duplicateTrip' : 'mileage.saveFailed');
      }
      onSaved();
    });

  async function save(): Promise<void> {
    const draft = readTripForm(form, { id, ctx, trip });
    if (typeof draft === 'string') return setProblem(draft);
    await write(async () => {
      if (trip) return editTrip(ctx, trip, draft, (stored) => tripText(stored, ctx));
      await addManualTrip(ctx, draft);
      // The trip is saved. At worst its stop is suggested again.
      if (takenStop) await markStopTripAdded(takenStop).catch(() => {});
    });
  }

  async function remove(removed: MileageTrip): Promise<void> {
    const isSure = await confirmDialog({
      title: t('mileage.deleteTripTitle'),
      message: t('mileage.deleteTripBody'),
      confirmText: t('mileage.deleteTrip'),
      destructive: true,
    });
    if (isSure) await write(() => deleteTrip(ctx, removed));
  }

  return {
    form,
    change,
    changeDistance: (distance: string) => {
      road.keep();
      changeDistance(distance);
    },
    // The road to a place that was only typed can't be looked up.
    lookup: isDistanceOld && !hasPoints ? 'failed' : road.lookup,
    picking,
    openPicker,
    closePicker: () => setPicking(null),
    pick,
    suggestions,
    refuseSuggestions: () => setRefused([...refused, ...suggestions.map(stopId)]),
    takeStop,
    takenStop,
    problem,
    /** A save or delete has failed, but may have reached the backend. */
    hasFailed,
    isBusy,
    save,
    remove,
  };
}

export type TripEditing = ReturnType<typeof useTripForm>;
