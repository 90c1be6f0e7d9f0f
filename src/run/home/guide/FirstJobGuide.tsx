/*
 * Draws the first-job guide's part of the home screen from the state that `useHomeGuide` returns.
 * Once the guide is ready, an active guide gets a single card chosen by its stage, while an
 * inactive one leaves room for the bank offer or the mileage offer. The components keep no state
 * of their own: their buttons call functions of the guide or of an offer, or navigate, and the
 * next render shows the outcome.
 */
import { useNavigation } from '@react-navigation/native';
import type { ReactNode } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { useTextStyles } from '@/app/ui/textStyles';
import { Spacing } from '@/app/ui/theme';
import { t, type TextKey } from '@/i18n/messages';
import { MileageOfferCard } from '@/mileage/offer/MileageOfferCard';
import { FirstJobReminderControls } from './FirstJobReminderControls';
import { FirstJobGuideCard } from '@/app/firstRun/guide';
import type { HomeGuide } from './useHomeGuide';

interface Props {
  guide: HomeGuide;
}

/** The guide's card, or at most one offer when the guide is off. */
export function FirstJobGuide({ guide }: Props) {
  // Neither branch renders before this, so an offer can't appear while it is still open whether
  // the guide is active.
  if (!guide.ready) return null;
  return guide.active ? <StageCard guide={guide} /> : <Offer guide={guide} />;
}

function StageCard({ guide }: Props) {
  const navigation = useNavigation();
  const texts = useTextStyles();
  // `more` is spread last, so a stage can add props or override the title, body and skip set here.
  // Its type comes from the card's own props, so the compiler checks what each stage passes.
  const card = (
    titleKey: TextKey,
    bodyKey: TextKey,
    more: Partial<Parameters<typeof FirstJobGuideCard>[0]>,
  ) => (
    <Place>
      <FirstJobGuideCard title={t(titleKey)} body={t(bodyKey)} onSkip={guide.skip} {...more} />
    </Place>
  );
  // Keeps a label and its action together. A stage with nothing else to add passes the result
  // straight as `more`; the others spread it next to a `secondary` or a `footer`.
  const button = (labelKey: TextKey, action: () => unknown) => ({ actionLabel: t(labelKey), action });

  switch (guide.progress.stage) {
    case 'client':
      return card('firstRun.guideTitle', 'firstRun.guideBody', {
        ...button(
          guide.hasNoClients ? 'firstRun.addClient' : 'firstRun.chooseClient',
          guide.continueFirstJob,
        ),
        secondary: guide.offersImport
          ? {
              label: t('firstRun.importList'),
              testID: 'first-run-import',
              onPress: () => guide.openClientsImport('home_guide'),
            }
          : undefined,
      });
    case 'job':
      return card(
        'firstRun.guideTitle',
        'firstRun.jobBody',
        button('firstRun.resumeJob', guide.continueFirstJob),
      );
    case 'booked':
      return card('phase9.guideDoneTitle', 'phase9.guideDoneBody', {
        ...button('phase9.guideMarkDone', guide.markJobDone),
        // The guide asks for no frequency, also if the service has a usual one.
        footer: guide.isOneOff ? <Text style={texts.hint}>{t('firstRun.bookedOnce')}</Text> : null,
      });
    case 'review':
      return card(
        'phase9.guideReviewTitle',
        'phase9.guideReviewBody',
        button('phase9.guideReview', guide.openInvoice),
      );
    case 'send':
      return card(
        'phase9.guideSendTitle',
        'phase9.guideSendBody',
        button('phase9.guideResumeInvoice', guide.openInvoice),
      );
    case 'reminder':
      // This stage has no action button, as the reminder controls in the footer bring their own
      // links. They use this one callback both for changing the timing and for adding how clients
      // pay.
      return card('phase9.guideReminderTitle', 'phase9.guideReminderBody', {
        complete: true,
        footer: (
          <FirstJobReminderControls
            onChangeTiming={() => navigation.navigate('Settings', { section: 'invoicing' })}
          />
        ),
      });
    // Offers aren't drawn from here: `FirstJobGuide` picks them by `active`, not by the stage.
    case 'off':
      return null;
  }
}

function Offer({ guide: { bankOffer, mileageOffer } }: Props) {
  const navigation = useNavigation();

  function exploreBankFeeds(): void {
    // Closing with 'open' rather than 'dismiss' is what tells the two apart in the log. It also
    // hides the offer, so the card is gone when the owner comes back from the sample.
    bankOffer.close('open');
    navigation.navigate('BankFeed', { entry: 'sample' });
  }

  // The bank offer goes first. If both offers are visible, the mileage card waits until this one
  // is closed.
  if (bankOffer.visible) {
    return (
      <Place>
        <FirstJobGuideCard
          testID="home-connect-bank-card"
          title={t('firstRun.exploreBankFeeds')}
          body={t('firstRun.exploreBankFeedsBody')}
          skipLabel={t('firstRun.notNow')}
          onSkip={() => bankOffer.close('dismiss')}
          actionLabel={t('firstRun.exploreBankFeeds')}
          action={exploreBankFeeds}
        />
      </Place>
    );
  }
  if (!mileageOffer.visible) return null;
  return (
    <Place>
      <MileageOfferCard
        onDismiss={mileageOffer.dismiss}
        onDone={mileageOffer.done}
        onOpenMileage={() => navigation.navigate('Mileage')}
      />
    </Place>
  );
}

/**
 * The padding sits around each card and not around the whole component, so no empty strip is left
 * when nothing is drawn.
 */
const Place = ({ children }: { children: ReactNode }) => <View style={styles.place}>{children}</View>;

const styles = StyleSheet.create({ place: { paddingHorizontal: Spacing.md, paddingVertical: Spacing.sm } });
