import { useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { Button } from '@/app/ui/Button';
import { Field } from '@/app/ui/Field';
import { InlineError } from '@/app/ui/InlineError';
import { Section } from '@/app/ui/Section';
import { textStyles } from '@/app/ui/textStyles';
import { cardStyle, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { withDecimalPoint } from '@/core/money';
import { normalizeReceiptImage, uploadReceiptPhoto } from '@/core/receipts';
import { t, type TextKey } from '@/i18n/messages';
import { pickJobPhoto } from '@/jobs/photos/pickers';
import { addOdometerReading, validOdometerDraft } from '@/utils/mileage/odometerData';
import type { MileageContext, OdometerDraft } from '@/utils/mileage/records';

export type OpenedReading = Pick<OdometerDraft, 'id' | 'vehicleId' | 'date' | 'kind'>;

interface Props {
  ctx: MileageContext;
  title: string;
  opened: OpenedReading;
  isBusy: boolean;
  whileBusy: (task: () => Promise<unknown>) => Promise<void>;
  onSaved: () => Promise<void>;
  onCancel: () => void;
}

/** A new reading of a vehicle's odometer. Each opening needs its own `key`, or it would keep the last photo. */
export function ReadingForm({ ctx, title, opened, isBusy, whileBusy, onSaved, onCancel }: Props) {
  const styles = useThemedStyles(makeStyles);
  const [typed, setTyped] = useState('');
  const [date, setDate] = useState(opened.date);
  const [photoPath, setPhotoPath] = useState<string | null>(null);
  const [problem, setProblem] = useState<TextKey | null>(null);

  async function addPhoto(): Promise<void> {
    const picked = await pickJobPhoto();
    if (!picked) return;
    setProblem(null);
    const path = await uploadReceiptPhoto(await normalizeReceiptImage(picked));
    if (path) setPhotoPath(path);
    else setProblem('mileage.saveFailed');
  }

  async function save(): Promise<void> {
    const reading = readingOf(typed);
    const draft = { ...opened, date, photoPath, reading };
    if (!validOdometerDraft(draft)) {
      setProblem('mileage.invalidOdometer');
      return;
    }
    setProblem(null);
    try {
      await addOdometerReading(ctx, draft);
    } catch {
      setProblem('mileage.saveFailed');
      return;
    }
    await onSaved();
  }

  return (
    <View style={styles.card}>
      <Text role="heading" style={styles.title}>
        {title}
      </Text>
      <Section title={t('mileage.odometerReading')}>
        <Field
          label={t('mileage.odometerReading')}
          placeholder=""
          inputMode="decimal"
          value={typed}
          onChangeText={setTyped}
        />
      </Section>
      <Section title={t('mileage.odometerDate')}>
        <Field
          label={t('mileage.odometerDate')}
          placeholder=""
          value={date}
          onChangeText={(text) => setDate(text.trim())}
        />
      </Section>
      <Button
        variant="info"
        label={t(photoPath ? 'mileage.odometerPhotoAdded' : 'mileage.odometerPhoto')}
        icon={photoPath ? 'checkmark' : 'camera-outline'}
        disabled={isBusy}
        onPress={() => void whileBusy(addPhoto)}
      />
      <InlineError message={problem && t(problem)} />
      <Button label={t('common.save')} disabled={isBusy} onPress={() => void whileBusy(save)} />
      <Button variant="quiet" label={t('common.cancel')} onPress={onCancel} />
    </View>
  );
}

/** "40,210" is 40210, but "40210,5" is 40210.5: some keypads have no point. NaN without a number. */
const readingOf = (typed: string): number =>
  typed.trim() ? Number(withDecimalPoint(typed.trim()).replaceAll(',', '')) : NaN;

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    card: { ...cardStyle(colors), borderColor: colors.borderStrong },
    title: textStyles(colors).label,
  });
