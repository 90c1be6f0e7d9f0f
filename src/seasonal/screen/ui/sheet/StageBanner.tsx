import { StyleSheet, Text, View } from 'react-native';
import { Button } from '@/app/ui/Button';
import { textStyles } from '@/app/ui/textStyles';
import { Radius, Spacing, type ThemePalette, useTheme, useThemedStyles } from '@/app/ui/theme';
import { toneColors } from '@/app/ui/tones';
import { getDateLocale } from '@/i18n/locale';
import { t, tPlural } from '@/i18n/messages';
import { formatQuoteDay } from '@/invoicing/quotes/quoteValidity';
import { shortDate } from '../../../format';
import type { SeasonalAgreement } from '../../../types';
import { hasMissedStart, isOfferEmailLost, nameInTexts, stageLabel } from '../stages';
import type { OfferValidity } from './useOfferValidity';

interface Props {
  agreement: SeasonalAgreement;
  validity: OfferValidity;
  onBookFirstVisit: () => void;
}

/** What the agreement waits for. Empty if all is well, or it has ended. */
export function StageBanner({ agreement, validity, onBookFirstVisit }: Props) {
  const colors = useTheme();
  const styles = useThemedStyles(makeStyles);
  const { stage } = agreement;
  const texts = textsOf(agreement);
  if (!texts) return null;
  const { color, backgroundColor } = toneColors(
    colors,
    stage === 'book' ? 'success' : stage === 'attention' ? 'danger' : 'warning',
  );

  return (
    <View style={[styles.banner, { backgroundColor, borderColor: color }]}>
      <Text style={[styles.title, { color }]}>{texts.title}</Text>
      <Text style={styles.body}>{texts.body}</Text>
      {stage === 'sent' && validity.lastDay ? (
        <Text style={[styles.lastDay, validity.isExpired && styles.expired]}>{lastDayText(validity)}</Text>
      ) : null}
      {stage === 'book' ? (
        <Button
          variant="success"
          icon="calendar-outline"
          label={t('seasonals.bookFirstVisit')}
          onPress={onBookFirstVisit}
          style={styles.button}
        />
      ) : null}
    </View>
  );
}

function textsOf(agreement: SeasonalAgreement): { title: string; body: string } | null {
  const { stage, startDate, since, overdueBills } = agreement;
  const name = nameInTexts(agreement);
  if (hasMissedStart(agreement)) return { title: stageLabel(stage), body: t('quickAdd.seasonalStartPassed') };
  if (isOfferEmailLost(agreement))
    return { title: t('jobCard.emailBouncedTitle'), body: t('jobCard.emailBouncedBody', { name }) };
  switch (stage) {
    case 'book':
      return {
        title: t('seasonals.bookBannerTitle', { name }),
        body: t('seasonals.bookBannerBody', { date: shortDate(startDate) }),
      };
    case 'attention':
      return {
        title: tPlural('seasonals.overdueBanner', overdueBills.length),
        body: t('seasonals.overdueBannerBody'),
      };
    case 'sent':
      return {
        title: t('seasonals.sentBannerTitle', { name }),
        body: t('seasonals.sentBannerBody', { date: shortDate(since) }),
      };
    case 'draft':
      return { title: t('seasonals.draftBannerTitle'), body: t('seasonals.draftBannerBody', { name }) };
    case 'active':
    case 'ended':
      return null;
  }
}

const lastDayText = ({ lastDay, isExpired }: OfferValidity): string =>
  t(isExpired ? 'quoteExpiry.expiredOn' : 'quoteExpiry.validUntil', {
    date: formatQuoteDay(lastDay ?? '', getDateLocale()),
  });

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    banner: { gap: Spacing.xs, padding: Spacing.md, borderWidth: 1, borderRadius: Radius.md },
    title: textStyles(colors).label,
    body: textStyles(colors).body,
    lastDay: textStyles(colors).label,
    expired: { color: colors.danger },
    button: { marginTop: Spacing.sm },
  });
