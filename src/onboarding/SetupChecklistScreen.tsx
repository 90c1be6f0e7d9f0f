/*
 * Shows the owner the open setup steps and leads each to the place where it is done. One load
 * brings the profile and the client count, from which the checklist hook derives the items.
 * Following an item opens a link, another screen or one of the two Stripe panels, and hiding one
 * puts it off. The list is loaded again after a step may have changed it: on return to the screen,
 * after hiding, or when the payouts panel closes.
 */
import { useEffect, useState } from 'react';
import { ScrollView, StyleSheet, Text, View } from 'react-native';
import { useOnScreenReturn } from '@/app/useScreenLoad';
import { AppHeader } from '@/app/header/AppHeader';
import { openScreen } from '@/app/navigation/ref';
import type { ScreenProps } from '@/app/navigation/routes';
import { chooseDialog, toast } from '@/core/dialogs';
import { Icon } from '@/app/ui/Icon';
import { LoadFailed } from '@/app/ui/LoadFailed';
import { Loading } from '@/app/ui/Loading';
import { boldText, Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { useLoad } from '@/app/ui/useLoad';
import { isOffice } from '@/core/identity';
import { t, type TextKey } from '@/i18n/messages';
import { StripeEmbeddedOnboarding } from '@/invoicing/cardSetup/StripeEmbeddedOnboarding';
import { StripeEmbeddedPayments } from '@/payments/processor/StripeEmbeddedPayments';
import { useStripeOnboarding } from '@/invoicing/cardSetup/useStripeOnboarding';
import { links } from '@/platform/links';
import { PullToReload } from '@/platform/pullToReload';
import { dismissSetupItem, useSetupChecklist } from '@/app/firstRun/checklist';
import { normalizeBusinessCountry } from '../../supabase/functions/_shared/country';
import { fetchSetup } from '@/app/firstRun/setupData';
import type { SetupChecklistItem } from '@/app/firstRun/setupItems';
import { SetupItemCard } from './ui/SetupItemCard';

/** What the owner still has to do to be paid. */
export function SetupChecklistScreen({ navigation }: ScreenProps<'SetupChecklist'>) {
  const styles = useThemedStyles(makeStyles);
  // Not on each return to the app: without a signal, the failure would take the list's place.
  const { data, failure, reload } = useLoad(fetchSetup, []);
  useOnScreenReturn(reload); // the owner may have done a step in the settings
  const profile = data?.profile ?? null;
  // Both values are null until the first load is through; the list isn't drawn before then.
  const { items } = useSetupChecklist(profile, data?.clientCount ?? null);
  const [isRefreshing, setIsRefreshing] = useState(false);
  const [showsPayouts, setShowsPayouts] = useState(false);
  const stripe = useStripeOnboarding(() => void reload());

  // Sends office members back with a toast. As an effect it runs after the first render, and it
  // needs an earlier screen in the stack.
  useEffect(() => {
    if (!isOffice()) return;
    toast(`${t('settings.adminOnly')} — ${t('settings.adminOnlyBody')}`);
    navigation.goBack();
  }, [navigation]);

  // Has its own flag, so that the pull indicator shows only for a pull and not for the other
  // reloads.
  async function refresh(): Promise<void> {
    setIsRefreshing(true);
    await reload();
    setIsRefreshing(false);
  }

  // The last branch covers each remaining target. For 'payments' it first asks how clients should
  // pay and starts the Stripe flow only if the answer is card; for other targets the condition is
  // true at once and no question appears.
  async function follow({ action }: SetupChecklistItem): Promise<void> {
    // A link that can't be opened is passed over without a message.
    if (action.type === 'url') await links.open(action.url).catch(() => {});
    else if (action.target === 'add_client') openScreen('Home', { openAddClient: true });
    else if (action.target === 'stripe_payments') setShowsPayouts(true);
    else if (action.target !== 'payments' || (await choosesCard(profile?.country)))
      stripe.startEmbeddedFlow();
  }

  async function hide({ key }: SetupChecklistItem): Promise<void> {
    await dismissSetupItem(key, profile?.id);
    // Waits for the dismissal first, so that the new load can't overtake it and bring the hidden
    // item back.
    await reload();
  }

  // The failure is checked before the data, so a failed reload replaces a list that was already
  // shown. An empty list counts as all set only once data is there. Both Stripe panels sit outside
  // these branches and stay mounted whichever is drawn.
  return (
    <View style={styles.screen}>
      <AppHeader showBack title={t('home.setupChecklistTitle')} />
      <ScrollView
        refreshControl={<PullToReload refreshing={isRefreshing} onRefresh={refresh} />}
        contentContainerStyle={styles.page}
      >
        {failure ? (
          <LoadFailed
            title={t('home.setupChecklistRefreshFailedTitle')}
            message={t('home.setupChecklistRefreshFailedBody')}
            onRetry={reload}
          />
        ) : !data ? (
          <Loading />
        ) : !items.length ? (
          <View style={styles.allSet}>
            <Icon name="checkmark-circle-outline" size={44} color={styles.text.color} />
            <Text role="heading" style={styles.title}>
              {t('home.setupChecklistAllSetTitle')}
            </Text>
            <Text style={[styles.text, styles.centred]}>{t('home.setupChecklistAllSetBody')}</Text>
          </View>
        ) : (
          <>
            <Text style={styles.text}>{t('home.setupChecklistIntro')}</Text>
            {items.map((item) => (
              <SetupItemCard
                key={item.key}
                item={item}
                onFollow={() => void follow(item)}
                onHide={() => void hide(item)}
              />
            ))}
            {profile?.stripe_status_synced_at ? (
              <Text style={styles.text}>
                {t('home.setupChecklistLastRefreshed', {
                  date: new Date(profile.stripe_status_synced_at).toLocaleString(),
                })}
              </Text>
            ) : null}
          </>
        )}
      </ScrollView>
      <StripeEmbeddedOnboarding
        visible={stripe.embeddedVisible}
        onClose={stripe.closeEmbedded}
        onUnavailable={stripe.embeddedUnavailable}
        onLinkExisting={stripe.linkExistingFromEmbedded}
      />
      <StripeEmbeddedPayments
        initialTab="payouts"
        visible={showsPayouts}
        onClose={() => {
          // The owner may have changed something in the panel, so the list is loaded again once it
          // closes.
          setShowsPayouts(false);
          void reload();
        }}
      />
    </View>
  );
}

/** Asks how clients should pay, and returns whether by card. For other ways, it opens the settings. */
async function choosesCard(country?: string | null): Promise<boolean> {
  const isUs = normalizeBusinessCountry(country) === 'US';
  // The order matters: the dialog answers with an index into this array, which is compared with
  // the card's position below.
  const labels: TextKey[] = isUs
    ? ['howToPay.checklistOutside', 'howToPay.checklistCard']
    : ['home.acceptCardPayments', 'home.useBankTransfer'];
  const items = labels.map((label) => ({ label: t(label) }));
  const chosen = await chooseDialog({ title: t('home.setUpInvoicingBody'), items });
  // A closed dialog must end here. Null equals neither position, so it would otherwise count as
  // the other way to pay and open the settings.
  if (chosen === null) return false;
  // Card is at 1 in the US and at 0 elsewhere. So an answer of 0 returns true for an Australian
  // business, but opens the settings for one in the US.
  const isCard = chosen === (isUs ? 1 : 0);
  // Only outside the US is the other way a bank transfer, so only there do the settings focus on
  // the bank. For the US, spreading false adds no key.
  if (!isCard) openScreen('Settings', { section: 'payments', ...(!isUs && { focusBank: true }) });
  return isCard;
}

/**
 * The page and the all-set block both grow, which gives the message the full height to be centred
 * in.
 */
const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    screen: { flex: 1, backgroundColor: colors.bgCanvas },
    page: { flexGrow: 1, gap: Spacing.md, padding: Spacing.md, paddingBottom: Spacing.xl },
    text: { fontSize: 16, lineHeight: 22, color: colors.textPrimary },
    allSet: { flexGrow: 1, alignItems: 'center', justifyContent: 'center', gap: Spacing.md },
    title: { ...boldText(20), textAlign: 'center', color: colors.textPrimary },
    centred: { textAlign: 'center' },
  });
