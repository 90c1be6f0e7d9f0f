/*
 * Shows a card for each vehicle with its reading at the start and at the end of a tax year,
 * followed by the year's other records. Pressing a row sets `entry`, which opens a form below that
 * row. One entry is shared by the whole section, so at most one form is open. Saving waits for the
 * caller's `onSaved` before the form closes.
 */
import { useState } from 'react';
import { Pressable, StyleSheet, Text, View } from 'react-native';
import { Icon } from '@/app/ui/Icon';
import { Section } from '@/app/ui/Section';
import { textStyles } from '@/app/ui/textStyles';
import { cardStyle, Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { generateLocalUuid } from '@/core/net';
import { t } from '@/i18n/messages';
import { yearOdometer } from '@/utils/mileage/odometer';
import { currentMileageTaxYear, mileageTaxYear } from '@/utils/mileage/rates';
import type { MileageContext, OdometerReading, Vehicle } from '@/utils/mileage/records';
import { formatDay, formatOdometer } from '../format';
import { type OpenedReading, ReadingForm } from './ReadingForm';
import { ReportNote } from './ReportNote';
import type { YearReport } from './yearReport';

interface Props {
  ctx: MileageContext;
  year: number;
  /** In the business's zone */
  today: string;
  report: YearReport;
  isBusy: boolean;
  whileBusy: (task: () => Promise<unknown>) => Promise<void>;
  onSaved: () => Promise<void>;
}

/** Each vehicle's odometer readings of the tax year */
export function OdometerSection({ ctx, year, today, report, onSaved, ...busy }: Props) {
  const styles = useThemedStyles(makeStyles);
  // Each press on a row creates an entry with a new id. The id is also the form's key, so pressing
  // the same row again starts a fresh form.
  const [entry, setEntry] = useState<OpenedReading | null>(null);
  const { country } = ctx;
  const { start, end } = mileageTaxYear(country, year);
  // In the running year the second row stands for the current reading and is dated today, since
  // the year's end is still ahead.
  const isRunning = year === currentMileageTaxYear(country, today);
  const ofYear = new Map(
    yearOdometer(report.odometer, year, country, today).map((readings) => [readings.vehicleId, readings]),
  );
  // An archived vehicle stays listed in the years for which it has odometer data.
  const vehicles = report.vehicles.filter(({ id, archived }) => !archived || ofYear.has(id));
  // Closes only the entry that was finished. If another row was opened while the save was running,
  // its id differs and its form stays open.
  const close = (closed: OpenedReading) =>
    setEntry((current) => (current?.id === closed.id ? null : current));

  const inWords = ({ reading, reading_date }: OdometerReading) =>
    t('mileage.odometerValue', {
      reading: formatOdometer(reading, country),
      date: formatDay(reading_date, country, 'd LLL yyyy'),
    });

  // Called as a function, not used as a component: a component defined in here would be a new type
  // in each render, and React would remount the open form every time.
  function row(vehicle: Vehicle, kind: OpenedReading['kind'], reading?: OdometerReading | null) {
    const endLabel = isRunning ? 'mileage.odometerCurrent' : 'mileage.odometerEnd';
    const label = t(kind === 'year_start' ? 'mileage.odometerStart' : endLabel);
    // The date the form opens with: the first day of the year for the start row; for the other,
    // today while the year runs and its last day afterwards.
    const date = kind === 'year_start' ? start : isRunning ? today : end;
    return (
      <>
        <Pressable
          role="button"
          onPress={() => setEntry({ id: generateLocalUuid(), vehicleId: vehicle.id, kind, date })}
          style={({ pressed }) => [styles.row, pressed && styles.pressed]}
        >
          <View style={styles.words}>
            <Text style={styles.label}>{label}</Text>
            <Text style={styles.value}>{reading ? inWords(reading) : t('mileage.odometerNone')}</Text>
          </View>
          <Icon name="create-outline" size={20} color={styles.value.color} />
        </Pressable>
        {entry?.vehicleId === vehicle.id && entry.kind === kind ? (
          <ReadingForm
            key={entry.id}
            {...busy}
            ctx={ctx}
            title={`${label} · ${vehicle.name}`}
            opened={entry}
            onSaved={async () => {
              // If this rejects, `close` isn't reached and the form stays open.
              await onSaved();
              close(entry);
            }}
            onCancel={() => close(entry)}
          />
        ) : null}
      </>
    );
  }

  return (
    <Section title={t('mileage.odometer')}>
      {vehicles.length ? null : <ReportNote text={t('mileage.needVehicleForOdometer')} />}
      {vehicles.map((vehicle) => {
        // Undefined for a vehicle without data in this year. Both rows then say that there is no
        // reading, and the list of records is left out.
        const readings = ofYear.get(vehicle.id);
        return (
          <View key={vehicle.id} style={styles.card}>
            <Text style={styles.name}>{vehicle.name}</Text>
            {row(vehicle, 'year_start', readings?.start)}
            {row(vehicle, 'year_end', readings?.end)}
            {readings ? <ReportNote text={t('mileage.odometerAllRecords')} /> : null}
            {readings?.readings.map((reading) => (
              <ReportNote key={reading.id} text={inWords(reading)} />
            ))}
          </View>
        );
      })}
    </Section>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    card: cardStyle(colors),
    name: textStyles(colors).label,
    row: { minHeight: 48, flexDirection: 'row', alignItems: 'center', gap: Spacing.sm },
    pressed: { opacity: 0.5 },
    words: { flex: 1 },
    label: textStyles(colors).body,
    value: textStyles(colors).hint,
  });
