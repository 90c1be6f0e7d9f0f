import { useEffect, useState } from 'react';
import { ScrollView, StyleSheet, Text, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { canLinkBank, canReconcile } from '@/app/capabilities';
import { AppHeader } from '@/app/header/AppHeader';
import type { Routes } from '@/app/navigation/routes';
import { ChoiceCard } from '@/app/ui/ChoiceCard';
import { LinkButton } from '@/app/ui/LinkButton';
import { LoadFailed } from '@/app/ui/LoadFailed';
import { Loading } from '@/app/ui/Loading';
import { useTextStyles } from '@/app/ui/textStyles';
import { Spacing, useTheme } from '@/app/ui/theme';
import { getCachedUserId, isOwnerOrOffice } from '@/core/identity';
import { logger } from '@/core/logging/logger';
import { useLanguage } from '@/i18n/language';
import { t } from '@/i18n/messages';
import type { BankConnection } from '../../supabase/functions/_shared/bank/types';
import { ConnectedBanksCard } from './connections/ConnectedBanksCard';
import { LiveBankFeed } from './live/LiveBankFeed';
import { ReconcileModal } from './reconcile/ReconcileModal';
import { isAuBankFeeds } from '@/app/bankFeedRegion';
import { NoticeBanner } from './samples/tour/NoticeBanner';
import { SampleFeed } from './samples/tour/SampleFeed';
import { TourGuide } from './samples/tour/TourGuide';
import { TourIntro } from './samples/tour/TourIntro';
import { TourWhoPaid } from './samples/tour/TourWhoPaid';
import { useTour } from './samples/tour/useTour';
import { SampleCard } from './samples/ui/SampleCard';

const VIEW = 'bank_feed_walkthrough';

/** The business's bank feed, or a made-up American one as a sample. */
export function BankFeedContent({ params }: { params: Routes['BankFeed'] }) {
  useLanguage();
  const texts = useTextStyles();
  const { bgCanvas } = useTheme();
  const { bottom } = useSafeAreaInsets();
  const userId = getCachedUserId();
  const mayLink = canLinkBank(userId);
  const mayUpload = isOwnerOrOffice() && canReconcile(userId);

  const [reading, setReading] = useState<'pending' | 'ok' | 'failed'>('pending');
  const [isLinked, setIsLinked] = useState(false);
  const [reloadKey, setReloadKey] = useState(0);
  const [isUploading, setIsUploading] = useState(false);
  const tour = useTour(params?.focus ? params : undefined);

  const entry = params?.entry ?? (params?.focus ? 'notification' : 'unknown');
  useEffect(() => {
    logger.view(VIEW, { entry });
    return () => logger.viewEnd(VIEW);
  }, [entry]);

  const isLoading = mayLink && reading === 'pending';
  const hasFailed = mayLink && reading === 'failed';
  const isLive = mayLink && isLinked && !isLoading;
  const isSample = !isLoading && !hasFailed && !isLive;

  function onConnections(connections: BankConnection[]): void {
    const isNowLinked = isAuBankFeeds() || connections.some(({ status }) => status === 'active');
    if (isNowLinked) tour.stop();
    setIsLinked(isNowLinked);
    setReading('ok');
  }

  const reload = () => setReloadKey((key) => key + 1);

  const endBody = t(mayLink ? 'bankFeed.endBodyLinkAbove' : 'bankFeed.endBodyOwnerLinks');
  const uploadCard = mayUpload ? (
    <ChoiceCard
      icon="document-text"
      title={t('bankFeed.uploadStatement')}
      detail={t('bankFeed.uploadHint')}
      onPress={() => setIsUploading(true)}
    />
  ) : null;

  return (
    <View style={[styles.screen, { backgroundColor: bgCanvas }]}>
      <AppHeader showBack title={t('bankFeed.title')} />
      <ScrollView
        {...tour.places.scrolling}
        contentContainerStyle={[styles.body, { paddingBottom: Spacing.lg + bottom }]}
      >
        {isLoading ? <Loading /> : null}
        {isSample ? (
          <View ref={tour.places.at('end')} style={styles.badgeLine}>
            <Text style={[texts.hint, styles.badge]}>{t('bankFeed.sampleBadge')}</Text>
            {tour.isIntro || tour.step !== null ? null : (
              <LinkButton label={t('bankFeed.reopenWalkthrough')} onPress={tour.start} />
            )}
          </View>
        ) : null}
        {mayLink && !hasFailed ? (
          // Mounted but hidden while loading, as this card is what loads the connections.
          <View style={isLoading && styles.hidden}>
            <ConnectedBanksCard
              onConnections={onConnections}
              onReadFailed={() => setReading((before) => (before === 'ok' ? before : 'failed'))}
              onChanged={reload}
            />
          </View>
        ) : null}
        {hasFailed ? (
          <LoadFailed message={t('bankFeed.liveLoadFailed')} onRetry={() => setReading('pending')} />
        ) : null}
        {isLive ? (
          <>
            <LiveBankFeed reloadKey={reloadKey} />
            {uploadCard}
          </>
        ) : null}
        {isSample && tour.isIntro ? <TourIntro tour={tour} /> : null}
        {isSample && !tour.isIntro ? (
          <>
            <SampleFeed tour={tour} />
            {uploadCard}
            {tour.step === null ? <SampleCard title={t('bankFeed.endTitle')} body={endBody} /> : null}
          </>
        ) : null}
      </ScrollView>
      {isSample ? <TourGuide tour={tour} endBody={endBody} /> : null}
      {tour.notice.banner ? <NoticeBanner key={tour.notice.banner.id} {...tour.notice.banner} /> : null}
      <TourWhoPaid tour={tour} />
      <ReconcileModal visible={isUploading} onClose={() => setIsUploading(false)} onCompleted={reload} />
    </View>
  );
}

const styles = StyleSheet.create({
  screen: { flex: 1 },
  body: { gap: Spacing.md, padding: Spacing.md },
  hidden: { display: 'none' },
  badgeLine: { flexDirection: 'row', alignItems: 'center', gap: Spacing.sm },
  badge: { flex: 1 },
});
