/*
 * Shows the business's card account and, once `stripe_onboarded` is set, the controls for how
 * clients pay through it. Edits of the limit and the fees go through `setProfile`, while each
 * `PaymentSwitch` brings its own value, busy state and toggle from the parent. The online payments
 * switch also governs its neighbours: when it is off, the card swap and the AutoPay invites are
 * left out. Setting up and opening the account are left to the parent's callbacks.
 */
import { memo } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { Badge } from '@/app/ui/Badge';
import { Button } from '@/app/ui/Button';
import { Icon } from '@/app/ui/Icon';
import { SwitchRow } from '@/app/ui/SwitchRow';
import { useTextStyles } from '@/app/ui/textStyles';
import { Spacing } from '@/app/ui/theme';
import { useLanguage } from '@/i18n/language';
import { t, type TextKey } from '@/i18n/messages';
import { getCurrencySymbol } from '@/i18n/tax';
import { normalizeBusinessCountry } from '../../../supabase/functions/_shared/country';
import { canLinkExistingStripe } from '@/invoicing/cardSetup/linking';
import type { FormProps } from '../ui/fields';
import { AutopayInvites } from './AutopayInvites';
import { AutopayLimit } from './AutopayLimit';
import { CardFees } from './CardFees';
import type { PaymentSwitch } from './usePaymentSwitches';

interface Props extends FormProps {
  /** The card account is being set up in the browser. */
  stripeLoading: boolean;
  /**
   * Offered only until the account is onboarded. Its button shows as busy while `stripeLoading` is
   * true.
   */
  onConnectStripeNew: () => void;
  /**
   * Offered only where `canLinkExistingStripe` accepts the country and platform. Its button is
   * disabled during `stripeLoading`, so that a second setup can't be started beside the first.
   */
  onConnectStripeExisting: () => void;
  /**
   * Used for onboarded accounts whose `stripe_platform` is anything but `us`.
   */
  onOpenStripeDashboard: () => void;
  onOpenStripePayments: () => void;
  /** Null until it is known. */
  userId: string | null;
  /** Null hides the switch. */
  cardSwap: PaymentSwitch | null;
  /** Null hides the switch. */
  onlinePayments: PaymentSwitch | null;
}

/** The business's card account, and how its clients pay through it. */
export const PaymentsSection = memo(function PaymentsSection(props: Props) {
  const { profile, setProfile, userId, cardSwap, onlinePayments } = props;
  // The result isn't used. The call makes a language change render the section again, which `memo`
  // would otherwise skip because the props stay the same.
  useLanguage();
  // Only an explicit false counts as offline. While `onlinePayments` is null its switch is hidden,
  // but the card swap and the invites can still appear.
  const isOffline = onlinePayments?.value === false;
  return (
    <View style={styles.section}>
      <CardAccount {...props} />
      {profile.stripe_onboarded ? (
        <>
          {onlinePayments ? <OnlinePayments {...onlinePayments} country={profile.country} /> : null}
          <AutopayLimit profile={profile} setProfile={setProfile} />
          {cardSwap && !isOffline ? <CardSwap {...cardSwap} /> : null}
          <CardFees profile={profile} setProfile={setProfile} userId={userId} />
          {isOffline ? null : <AutopayInvites profile={profile} userId={userId} />}
        </>
      ) : null}
    </View>
  );
});

function CardAccount(props: Props) {
  const { profile, stripeLoading } = props;
  // The credit row needs an amount above 0, so a business without credit sees no row at all.
  const { stripe_onboarded, stripe_platform, country, referral_fee_credits: amount } = profile;
  const texts = useTextStyles();
  // Decides both the button's label and its callback, so the two must keep using the same
  // condition. A `us` account opens its payments, others open the dashboard.
  const isUsAccount = stripe_platform === 'us';
  return (
    <View style={styles.part}>
      <Text role="heading" style={texts.title}>
        {t('settings.acceptCardBankPayments')}
      </Text>
      <Text style={texts.body}>
        {t(stripe_onboarded ? 'settings.stripeAccountActiveBody' : 'settings.connectStripeBody')}
      </Text>
      {stripe_onboarded ? (
        <>
          <View style={styles.badge}>
            <Badge tone="success" label={t('whatCan.active').toUpperCase()} />
          </View>
          <Button
            label={t(isUsAccount ? 'settings.openStripePayments' : 'settings.openStripeDashboard')}
            onPress={isUsAccount ? props.onOpenStripePayments : props.onOpenStripeDashboard}
          />
          {amount > 0 ? (
            <View style={styles.credit}>
              <Icon name="gift-outline" size={22} color={texts.label.color} />
              <View style={styles.words}>
                <Text style={texts.label}>{t('settings.referralCredit')}</Text>
                <Text style={texts.hint}>
                  {t('settings.referralCreditsRemaining', { symbol: getCurrencySymbol(country), amount })}
                </Text>
              </View>
            </View>
          ) : null}
        </>
      ) : (
        <>
          <Button
            label={t('settings.setUpStripeHere')}
            busy={stripeLoading}
            onPress={props.onConnectStripeNew}
          />
          <Text style={texts.hint}>{t('settings.stripeSetupSecurityNote')}</Text>
          {canLinkExistingStripe(country, stripe_platform) ? (
            <>
              <Button
                variant="quiet"
                label={t('settings.linkExistingStripeAccount')}
                disabled={stripeLoading}
                onPress={props.onConnectStripeExisting}
              />
              <Text style={texts.hint}>{t('settings.stripeExistingAccountNote')}</Text>
            </>
          ) : null}
        </>
      )}
    </View>
  );
}

/**
 * Gets the switch's members spread out next to the country, which is needed only to choose the
 * hint.
 */
function OnlinePayments({ value, busy, onToggle, country }: PaymentSwitch & { country: string }) {
  return (
    <SwitchRow
      title={t('settings.onlinePaymentsTitle')}
      hint={t(onlinePaymentsNoteFor(country))}
      value={value}
      busy={busy}
      onChange={onToggle}
    />
  );
}

/**
 * Compares the normalized code, not the raw profile value. `US` and `AU` have notes of their own,
 * and every other result, such as `GB`, falls through to the bank note.
 */
function onlinePaymentsNoteFor(country: string): TextKey {
  const code = normalizeBusinessCountry(country);
  if (code === 'US') return 'howToPay.onlinePaymentsNoteUs';
  return code === 'AU' ? 'settings.onlinePaymentsNote' : 'howToPay.onlinePaymentsNoteBank';
}

/**
 * The hint changes with the switch's value, while the note below it stays the same in both
 * positions.
 */
function CardSwap({ value, busy, onToggle }: PaymentSwitch) {
  const texts = useTextStyles();
  return (
    <View style={styles.part}>
      <SwitchRow
        title={t('settings.cardSwapTitle')}
        hint={t(value ? 'settings.cardSwapOnBody' : 'settings.cardSwapOffBody')}
        value={value}
        busy={busy}
        onChange={onToggle}
      />
      <Text style={texts.hint}>{t('settings.cardSwapNote')}</Text>
    </View>
  );
}

/**
 * `badge` opts out of the column's stretching, so it is only as wide as its label. `words` takes
 * the width that the icon leaves, so that long translations wrap inside the row.
 */
const styles = StyleSheet.create({
  section: { gap: Spacing.lg },
  part: { gap: Spacing.sm },
  badge: { alignSelf: 'flex-start' },
  credit: { flexDirection: 'row', alignItems: 'center', gap: Spacing.md },
  words: { flex: 1 },
});
