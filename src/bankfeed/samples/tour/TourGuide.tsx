/*
 * Shows where the tour stands: the step's title, its number, its text and the buttons that lead
 * on. `tour.step` picks the entry in `STEPS`, and the text is filled in from the sample's current
 * invoices, except at the last step, which shows the caller's `endBody`. The buttons only call the
 * tour, which then decides what comes next.
 */
import { StyleSheet, Text, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { Button } from '@/app/ui/Button';
import { LinkButton } from '@/app/ui/LinkButton';
import { textStyles } from '@/app/ui/textStyles';
import { Radius, Shadows, Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { t } from '@/i18n/messages';
import type { FeedInvoice } from '../../types';
import { SAMPLE_INVOICE_IDS } from '../usSample';
import { usMoney } from '../usTexts';
import { LAST_STEP, STEPS } from './steps';
import type { Tour } from './useTour';

/** The text of the tour's current step, at the bottom of the screen. */
export function TourGuide({ tour, endBody }: { tour: Tour; endBody: string }) {
  const styles = useThemedStyles(makeStyles);
  const { bottom } = useSafeAreaInsets();
  const { step, sample } = tour;
  // Must stay below the hooks, since React needs the same hooks on every render. A step of null
  // means there is nothing to show.
  if (step === null) return null;
  // `step` counts from zero and must lie within `STEPS`. The reader sees it from one, so step 0 is
  // shown as 1.
  const { id, title, body } = STEPS[step]!;
  // The last step has no skip link. Its button is labelled as done but still calls `tour.next`, so
  // ending the tour is up to that function.
  const isLast = step === LAST_STEP;
  return (
    <View role="region" aria-label={t(title)} style={[styles.panel, { paddingBottom: Spacing.md + bottom }]}>
      <View style={styles.header}>
        <Text role="heading" style={styles.title}>
          {t(title)}
        </Text>
        <Text style={styles.count}>{t('bankFeed.stepOf', { n: step + 1, total: STEPS.length })}</Text>
      </View>
      <Text aria-live="polite" style={styles.body}>
        {isLast ? endBody : t(body, placeholdersFor(id, sample.snapshot.invoices))}
      </Text>
      <View style={styles.actions}>
        {isLast ? null : <LinkButton label={t('bankFeed.stepSkip')} onPress={tour.skip} />}
        <Button
          icon={isLast ? undefined : 'arrow-forward'}
          label={t(isLast ? 'bankFeed.done' : 'bankFeed.stepNext')}
          onPress={tour.next}
          style={styles.main}
        />
      </View>
    </View>
  );
}

/** The client and the amount of the invoice that the step mentions. */
function placeholdersFor(step: string, invoices: FeedInvoice[]) {
  // Every step but `matched` gets the featured invoice. If the invoice isn't found, the name is
  // empty and the amount is zero.
  const about = step === 'matched' ? SAMPLE_INVOICE_IDS.propertyGroup : SAMPLE_INVOICE_IDS.featured;
  const invoice = invoices.find(({ id }) => id === about);
  return { client: invoice?.clientName ?? '', amount: usMoney(invoice?.amountMinor ?? 0) };
}

/**
 * The title's `flex` pushes the count to the far edge, and `main` fills the width beside the skip
 * link.
 */
const makeStyles = (colors: ThemePalette) => {
  const { title, body, hint } = textStyles(colors);
  return StyleSheet.create({
    panel: {
      ...Shadows.raised,
      gap: Spacing.sm,
      padding: Spacing.md,
      borderTopLeftRadius: Radius.lg,
      borderTopRightRadius: Radius.lg,
      backgroundColor: colors.bgCard,
    },
    header: { flexDirection: 'row', alignItems: 'center', gap: Spacing.sm },
    title: { ...title, flex: 1 },
    count: hint,
    body,
    actions: { flexDirection: 'row', alignItems: 'center', gap: Spacing.md },
    main: { flex: 1 },
  });
};
