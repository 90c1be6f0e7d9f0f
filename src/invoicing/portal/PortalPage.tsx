import { useEffect } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { RegionMissing } from '@/app/site/RegionMissing';
import { WithSiteSession } from '@/app/site/WithSiteSession';
import { DialogProvider } from '@/app/ui/dialogs/DialogProvider';
import { LoadFailed } from '@/app/ui/LoadFailed';
import { Loading } from '@/app/ui/Loading';
import { RetryRow } from '@/app/ui/RetryRow';
import { useTextStyles } from '@/app/ui/textStyles';
import { Spacing } from '@/app/ui/theme';
import { useLoad } from '@/app/ui/useLoad';
import { t } from '@/i18n/messages';
import { sitePage } from '@/platform/sitePage';
import { fetchPortal } from './portalData';
import { BusinessPaper } from './ui/BusinessPaper';

/** Where a business's clients see what they owe and have paid, their quotes and visits, and AutoPay. */
export const PortalPage = ({ query }: { query: URLSearchParams }) => (
  <DialogProvider>
    <WithSiteSession page="portal" query={query}>
      {(session, onEnded) => <Portal key={session} session={session} onEnded={onEnded} />}
    </WithSiteSession>
  </DialogProvider>
);

function Portal({ session, onEnded }: { session: string; onEnded: () => void }) {
  const { data: portal, failure, reload } = useLoad(() => fetchPortal(session), [session]);
  const texts = useTextStyles();
  const isEnded = portal === null;

  useEffect(() => sitePage.onReturn(() => void reload()), [reload]);
  useEffect(() => {
    if (isEnded) onEnded();
    // eslint-disable-next-line react/exhaustive-deps -- a new `onEnded` needs no call
  }, [isEnded]);

  if (!portal)
    return failure ? <LoadFailed message={t('clientPage.loadFailed')} onRetry={reload} /> : <Loading />;
  const { email, businesses, isPartial, isUnjoined } = portal;
  const signedIn = <Text style={texts.quiet}>{t('portal.signedInAs', { email })}</Text>;
  if (!businesses.length)
    return (
      <View style={styles.nobody}>
        {signedIn}
        <Text role="heading" style={[texts.heading, styles.centered]}>
          {t('portal.noBusiness')}
        </Text>
        <Text style={[texts.quiet, styles.centered]}>{t('portal.noBusinessHint')}</Text>
      </View>
    );
  return (
    <>
      {signedIn}
      {failure ? (
        <RetryRow message={t('clientPage.refreshFailed')} action="" onRetry={reload} />
      ) : isPartial ? (
        <RegionMissing isUnjoined={isUnjoined} onRetry={reload} onSignIn={onEnded} />
      ) : null}
      {businesses.map((business) => (
        <BusinessPaper key={business.id} session={session} business={business} reload={reload} />
      ))}
    </>
  );
}

const styles = StyleSheet.create({
  nobody: { flexGrow: 1, alignItems: 'center', justifyContent: 'center', gap: Spacing.sm },
  centered: { textAlign: 'center' },
});
