import { ScrollView, StyleSheet, Text, View } from 'react-native';
import { Button } from '@/app/ui/Button';
import { textStyles } from '@/app/ui/textStyles';
import { Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { getBusinessToday } from '@/core/businessDay';
import { getCachedCountry } from '@/core/identity';
import { useLanguage } from '@/i18n/language';
import { t } from '@/i18n/messages';
import { getTaxConfig, taxName } from '@/i18n/tax';
import { clientFirstName } from '@/jobs/series/billingSeason';
import { seasonProblemText } from '@/seasonal/format';
import { seasonProblem, seasonReview } from '@/seasonal/schedule';
import { FooterBar } from '@/app/ui/FooterBar';
import { StepTitle } from '@/app/ui/StepTitle';
import { SeriesBox } from '../time/Questions';
import type { SeriesGuard } from '../time/types';
import { AgreementCard, type AgreementProps } from './AgreementCard';

export interface StepSeasonalReviewProps extends AgreementProps {
  finish: string;
  visitPriceCents: number;

  /** Describes a series of the same work that the client already has. */
  seriesNotice?: string | null;
  seriesCheck: SeriesGuard['state'];
  seriesChoice?: 'add' | null;
  onAddSeries: () => void;
  onKeepSeries: () => void;
  onRetrySeries: () => void;

  error?: string | null;
  /** The season is being booked. */
  loading?: boolean;
  onBack: () => void;
  /** Sends the season as a quote, for the client to accept. */
  onSend: () => void;
  onBookNow: () => void;
}

/** The last look at a season, before it is offered or booked. */
export function StepSeasonalReview(props: StepSeasonalReviewProps) {
  const { seriesNotice = null, seriesCheck, seriesChoice = null, loading } = props;
  useLanguage();
  const styles = useThemedStyles(makeStyles);
  const review = seasonReview(props);
  const back = (
    <Button variant="quiet" label={t('common.back')} disabled={loading} onPress={() => props.onBack()} />
  );

  if (!review) {
    return (
      <View style={[styles.step, styles.unfinished]}>
        <FooterBar error={t('seasonals.pickFinishHint')}>{back}</FooterBar>
      </View>
    );
  }

  const country = getCachedCountry();
  const name = clientFirstName(props.clientName);
  const problem = seasonProblem(review, getBusinessToday(), props.firstVisit, props.finish);
  const isSeriesOpen = seriesCheck !== 'ready' || (!!seriesNotice && seriesChoice !== 'add');
  const isBlocked = !!problem || loading || isSeriesOpen;
  const seriesBox = (
    <SeriesBox
      state={seriesCheck}
      notice={seriesNotice}
      choice={seriesChoice}
      needsCheck
      disabled={loading}
      onAdd={props.onAddSeries}
      onKeep={props.onKeepSeries}
      onRetry={props.onRetrySeries}
    />
  );

  return (
    <View style={styles.step}>
      <ScrollView contentContainerStyle={styles.content}>
        <StepTitle title={t('seasonals.reviewTitle')} hint={t('seasonals.reviewHelper', { name })} />
        {/* Only needed where other prices exclude tax. Below the card, no phone would show it without scrolling. */}
        {getTaxConfig(country).taxInclusiveDefault ? null : (
          <Text style={styles.hint}>{t('seasonals.taxInside', { tax: taxName(country) })}</Text>
        )}
        <AgreementCard {...props} review={review} isFixed={loading} />
        {isSeriesOpen ? null : seriesBox}
        <Text style={styles.hint}>{t('seasonals.approvalNote', { name })}</Text>
      </ScrollView>

      {/* While the question disables the buttons, it is shown right above them. Once answered, it scrolls with the rest. */}
      {isSeriesOpen ? seriesBox : null}
      <FooterBar error={problem ? seasonProblemText(problem) : props.error} style={styles.buttons}>
        <Button label={t('seasonals.sendForApproval')} disabled={isBlocked} onPress={() => props.onSend()} />
        <View style={styles.row}>
          {back}
          <Button
            variant="quiet"
            label={t('seasonals.alreadyAgreed')}
            disabled={isBlocked}
            busy={loading}
            onPress={() => props.onBookNow()}
            style={styles.bookNow}
          />
        </View>
      </FooterBar>
    </View>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    step: { flex: 1, backgroundColor: colors.bgCard },
    unfinished: { justifyContent: 'flex-end' },
    content: { gap: Spacing.md, padding: Spacing.md },
    hint: textStyles(colors).hint,
    buttons: { gap: Spacing.sm },
    row: { flexDirection: 'row', gap: Spacing.sm },
    bookNow: { flex: 1 },
  });
