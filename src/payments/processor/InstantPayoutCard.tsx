import { useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { Button } from '@/app/ui/Button';
import { useTextStyles } from '@/app/ui/textStyles';
import { cardStyle, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { useLoad } from '@/app/ui/useLoad';
import { useOneAtATime } from '@/app/ui/useOneAtATime';
import { useLanguage } from '@/i18n/language';
import { t } from '@/i18n/messages';
import { confirmPayout, offerWords, sendPayout } from './payout';
import { loadInstantQuote, type PayoutOffer } from './payoutData';

/** For the owner. Shows nothing unless the card processor can pay out the balance at once. */
export function InstantPayoutCard() {
  useLanguage();
  const styles = useThemedStyles(makeStyles);
  const texts = useTextStyles();
  const { data: offer, reload } = useLoad(loadInstantQuote, []);
  const [isSending, setIsSending] = useState(false);

  const payOut = useOneAtATime(async (shown: PayoutOffer) => {
    if (!(await confirmPayout(shown))) return;
    setIsSending(true);
    const { kind } = await sendPayout(shown);
    // Keeps an offer that may have been paid out, so that a retry sends the same request.
    if (kind !== 'unconfirmed') await reload();
    setIsSending(false);
  });

  if (!offer) return null;
  const words = offerWords(offer);
  return (
    <View style={styles.card}>
      <Text style={texts.title}>{t('instantPayout.available', words)}</Text>
      <Text style={texts.hint}>{t('instantPayout.line', words)}</Text>
      <Button label={t('instantPayout.button')} busy={isSending} onPress={() => void payOut(offer)} />
    </View>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    card: cardStyle(colors),
  });
