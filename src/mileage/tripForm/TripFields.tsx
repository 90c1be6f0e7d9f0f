import { useState } from 'react';
import { StyleSheet, Text } from 'react-native';
import { Button } from '@/app/ui/Button';
import { Chip, ChipRow } from '@/app/ui/Chip';
import { Field } from '@/app/ui/Field';
import { InlineError } from '@/app/ui/InlineError';
import { KeyboardSafeScrollView } from '@/app/ui/KeyboardSafeScrollView';
import { LinkButton } from '@/app/ui/LinkButton';
import { MonthCalendar } from '@/app/ui/MonthCalendar';
import { Section } from '@/app/ui/Section';
import { useTextStyles } from '@/app/ui/textStyles';
import { Spacing } from '@/app/ui/theme';
import { t, tPlural } from '@/i18n/messages';
import { stopId } from '@/utils/mileage/phoneStops';
import type { MileageContext, MileageTrip } from '@/utils/mileage/records';
import { formatParsedTime, parseTimeOfDay } from '@/utils/mileage/timeOfDay';
import { businessToday, countState } from '@/utils/mileage/totals';
import { canDeleteTrip } from '@/utils/mileage/tripWrites';
import { usesKm } from '@/utils/mileage/units';
import { classLabel, formatDay, formatStopWindow, TRIP_CLASSES } from '../format';
import { placeRow } from '../places/placeRow';
import { FormRow } from './FormRow';
import type { OpenedPlacePicker, TripEditing } from './useTripForm';

interface Props {
  editing: TripEditing;
  ctx: MileageContext;
  /** Null for a new trip */
  trip: MileageTrip | null;
}

export function TripFields({ editing, ctx, trip }: Props) {
  const { form, change, problem, isBusy } = editing;
  const isAutomatic = trip?.source === 'auto';
  return (
    <KeyboardSafeScrollView contentContainerStyle={styles.form}>
      {trip ? <Notes trip={trip} today={businessToday(ctx.tz)} /> : null}
      <TripDay editing={editing} ctx={ctx} isLocked={isAutomatic} />
      <End end="from" editing={editing} ctx={ctx} />
      <End end="to" editing={editing} ctx={ctx} />
      <StopSuggestions editing={editing} ctx={ctx} />
      <Distance editing={editing} ctx={ctx} />
      {isAutomatic ? null : <Time editing={editing} />}
      <Section title={t('mileage.tripPurpose')}>
        <Field
          label={t('mileage.tripPurpose')}
          placeholder=""
          value={form.purpose}
          onChangeText={(purpose) => change({ purpose })}
        />
      </Section>
      <Section title={t('mileage.classification')}>
        <ChipRow label={t('mileage.classification')}>
          {TRIP_CLASSES.map((classification) => (
            <Chip
              key={classification}
              label={classLabel(classification)}
              selected={classification === form.classification}
              onPress={() => change({ classification })}
            />
          ))}
        </ChipRow>
      </Section>
      {ctx.vehicles.length || trip?.vehicle_id ? <VehicleChoice editing={editing} ctx={ctx} /> : null}
      <InlineError message={problem && t(problem)} />
      <Button
        label={t('common.save')}
        // While the road distance is looked up, the field may still show the old one.
        disabled={editing.lookup === 'working'}
        busy={isBusy}
        onPress={() => void editing.save()}
      />
      {trip && canDeleteTrip(trip) ? (
        <Button
          variant="danger"
          label={t('mileage.deleteTrip')}
          disabled={isBusy}
          onPress={() => void editing.remove(trip)}
        />
      ) : null}
    </KeyboardSafeScrollView>
  );
}

function Notes({ trip, today }: { trip: MileageTrip; today: string }) {
  const { hint } = useTextStyles();
  const changes = Array.isArray(trip.edit_history) ? trip.edit_history.length : 0;
  const notes = [
    trip.source === 'auto' && t('mileage.autoTripNote'),
    trip.stale && t('mileage.staleSaveNote'),
    countState(trip, today) === 'held' && t('mileage.heldSaveNote'),
    changes > 0 && tPlural('mileage.historyNote', changes),
  ].filter((note) => note !== false);
  return notes.map((note) => (
    <Text key={note} style={hint}>
      {note}
    </Text>
  ));
}

interface PartProps {
  editing: TripEditing;
  ctx: MileageContext;
}

function TripDay({ editing: { form, change }, ctx, isLocked }: PartProps & { isLocked: boolean }) {
  const { body } = useTextStyles();
  const [isChoosing, setChoosing] = useState(false);
  const day = formatDay(form.date, ctx.country, 'ccc d LLL yyyy');
  return (
    <Section title={t('mileage.tripDate')}>
      {isLocked ? (
        <Text style={body}>{`${day} · ${t('mileage.autoDateLocked')}`}</Text>
      ) : (
        <FormRow
          icon="calendar-outline"
          label={t('mileage.tripDate')}
          title={day}
          isOpen={isChoosing}
          onPress={() => setChoosing(!isChoosing)}
        />
      )}
      {isChoosing ? (
        <MonthCalendar
          selected={form.date}
          maxDate={businessToday(ctx.tz)}
          onSelect={(date) => {
            change({ date });
            setChoosing(false);
          }}
        />
      ) : null}
    </Section>
  );
}

const END_TITLES = { from: 'mileage.tripFrom', to: 'mileage.tripTo' } as const;
export const endTitle = (end: OpenedPlacePicker['end']): string => t(END_TITLES[end]);

const End = ({ end, editing, ctx }: PartProps & { end: OpenedPlacePicker['end'] }) => (
  <Section title={endTitle(end)}>
    <FormRow
      {...placeRow(editing.form[end], ctx.start?.label)}
      label={endTitle(end)}
      onPress={() => editing.openPicker(end)}
    />
  </Section>
);

/** Offers the day and time of stops that the phone noticed at the trip's destination */
function StopSuggestions({ editing, ctx }: PartProps) {
  const { hint } = useTextStyles();
  const { suggestions, takenStop } = editing;
  if (takenStop) {
    const when = formatStopWindow(takenStop, ctx.tz, ctx.country);
    return <Text style={hint}>{t('mileage.stopSuggestTaken', { when })}</Text>;
  }
  if (!suggestions.length) return null;
  return (
    <Section title={t('mileage.stopSuggestTitle')}>
      {suggestions.map((stop) => (
        <FormRow
          key={stopId(stop)}
          icon="time-outline"
          title={formatStopWindow(stop, ctx.tz, ctx.country)}
          onPress={() => editing.takeStop(stop)}
        />
      ))}
      <LinkButton label={t('mileage.stopSuggestNone')} onPress={editing.refuseSuggestions} />
    </Section>
  );
}

const LOOKUP_HINTS = {
  working: 'mileage.distanceWorking',
  ok: 'mileage.distanceFromMap',
  failed: 'mileage.distanceFailed',
} as const;

function Distance({ editing: { form, lookup, changeDistance }, ctx }: PartProps) {
  const { hint } = useTextStyles();
  const label = t(usesKm(ctx.country) ? 'mileage.tripKm' : 'mileage.tripMiles');
  return (
    <Section title={label}>
      <Field
        label={label}
        placeholder=""
        inputMode="decimal"
        value={form.distance}
        onChangeText={changeDistance}
      />
      {lookup === 'idle' ? null : (
        <Text aria-live="polite" style={hint}>
          {t(LOOKUP_HINTS[lookup])}
        </Text>
      )}
    </Section>
  );
}

function Time({ editing: { form, change } }: Pick<PartProps, 'editing'>) {
  const { hint } = useTextStyles();
  const time = parseTimeOfDay(form.time);
  return (
    <Section title={t('mileage.tripTime')}>
      <Field
        label={t('mileage.tripTime')}
        placeholder=""
        value={form.time}
        onChangeText={(text) => change({ time: text })}
      />
      {time ? <Text style={hint}>{formatParsedTime(time)}</Text> : null}
    </Section>
  );
}

const VehicleChoice = ({ editing: { form, change }, ctx }: PartProps) => (
  <Section title={t('mileage.vehicle')}>
    <ChipRow label={t('mileage.vehicle')}>
      <Chip
        label={t('mileage.noVehicle')}
        selected={!form.vehicleId}
        onPress={() => change({ vehicleId: null })}
      />
      {ctx.vehicles.map(({ id, name }) => (
        <Chip
          key={id}
          label={name}
          selected={id === form.vehicleId}
          onPress={() => change({ vehicleId: id })}
        />
      ))}
    </ChipRow>
  </Section>
);

const styles = StyleSheet.create({ form: { gap: Spacing.lg, padding: Spacing.md } });
