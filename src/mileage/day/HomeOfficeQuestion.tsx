/*
 * Asks the home office question in two places: in a notice within the day's list while there is no
 * answer, and in a sheet where the answer can be changed. Both use the same `Answers` buttons,
 * which report true or false through `onAnswer`. Nothing is stored here, so the notice gives way
 * to the answer only when a new `ctx` brings it in its settings.
 */
import { StyleSheet, Text, View } from 'react-native';
import { Button } from '@/app/ui/Button';
import { InlineError } from '@/app/ui/InlineError';
import { LinkButton } from '@/app/ui/LinkButton';
import { Sheet } from '@/app/ui/Sheet';
import { useTextStyles } from '@/app/ui/textStyles';
import { Spacing } from '@/app/ui/theme';
import { t } from '@/i18n/messages';
import type { MileageContext } from '@/utils/mileage/records';
import { usesKm } from '@/utils/mileage/units';
import { NoticeCard } from './NoticeCard';

interface Props {
  ctx: MileageContext;
  /**
   * Disables both answers, so that a second one can't be sent while the first is being saved.
   */
  isSaving: boolean;
  onAnswer: (isBusinessPlace: boolean) => void;
}

interface PlaceProps extends Props {
  /** The user wants to give another answer. */
  onChange: () => void;
}

/** Asks whether a day's first and last drives are business or commuting. Later shows the answer. */
export function HomeOfficeQuestion({ onChange, ...props }: PlaceProps) {
  const texts = useTextStyles();
  // Has three states: true, false, and null when there are no settings or no answer in them. False
  // is an answer too, so the check below compares with null. A plain `!isBusinessPlace` would ask
  // again after each no.
  const isBusinessPlace = props.ctx.settings?.home_office ?? null;
  if (isBusinessPlace === null) {
    return (
      <NoticeCard title={t('mileage.homeOfficeQuestion')} text={t('mileage.homeOfficeHelp')}>
        <Answers {...props} />
      </NoticeCard>
    );
  }
  return (
    <View style={styles.row}>
      <Text style={[texts.hint, styles.answer]}>
        {t(isBusinessPlace ? 'mileage.homeOfficeAnswerYes' : 'mileage.homeOfficeAnswerNo')}
      </Text>
      <LinkButton label={t('mileage.change')} onPress={onChange} />
    </View>
  );
}

interface SheetProps extends Props {
  visible: boolean;
  /** The log's last error */
  failure: string | null;
  onClose: () => void;
}

/**
 * Shows the question whether or not it was answered before. An answer doesn't close the sheet,
 * since the caller controls `visible`, and a failure appears below the buttons, where the user can
 * press again.
 */
export function HomeOfficeSheet({ visible, failure, onClose, ...props }: SheetProps) {
  const texts = useTextStyles();
  return (
    <Sheet visible={visible} title={t('mileage.homeOfficeTitle')} onClose={onClose}>
      <View style={styles.sheet}>
        <Text style={texts.label}>{t('mileage.homeOfficeQuestion')}</Text>
        <Text style={texts.body}>{t('mileage.homeOfficeHelp')}</Text>
        <Text style={texts.body}>{t('mileage.homeOfficeFirstLeg')}</Text>
        <Answers {...props} />
        <InlineError message={failure} />
      </View>
    </Sheet>
  );
}

/**
 * The hint above the buttons names a different source depending on whether `usesKm` holds for the
 * country.
 */
function Answers({ ctx, isSaving, onAnswer }: Props) {
  const texts = useTextStyles();
  return (
    <>
      <Text style={texts.hint}>
        {t(usesKm(ctx.country) ? 'mileage.homeOfficeSourceAu' : 'mileage.homeOfficeSource')}
      </Text>
      <Button label={t('mileage.homeOfficeYes')} disabled={isSaving} onPress={() => onAnswer(true)} />
      <Button
        variant="quiet"
        label={t('mileage.homeOfficeNo')}
        disabled={isSaving}
        onPress={() => onAnswer(false)}
      />
    </>
  );
}

const styles = StyleSheet.create({
  row: { flexDirection: 'row', alignItems: 'center', gap: Spacing.sm },
  answer: { flex: 1 },
  sheet: { gap: Spacing.md },
});
