import { useCallback, useEffect, useRef, useState } from 'react';
import { Pressable, StyleSheet, Text, View } from 'react-native';
import { Icon, type IconName } from '@/app/ui/Icon';
import { RetryRow } from '@/app/ui/RetryRow';
import { boldText, Colors, Spacing } from '@/app/ui/theme';
import { useLoad } from '@/app/ui/useLoad';
import { mayBeOnline } from '@/core/connection';
import { logger } from '@/core/logging/logger';
import { onReplayed } from '@/core/offline/replay';
import { t } from '@/i18n/messages';
import { onJobPhotosChanged } from '@/jobs/photos/changes';
import { forgetPhotoCount } from '@/jobs/photos/photoCounts';
import { PhotosSheet } from '@/jobs/photos/PhotosSheet';
import { launchGallery } from '@/jobs/photos/pickers';
import { getQueuedPhotos, retryPendingPhotos } from '@/jobs/photos/retryQueue';
import { fetchJobPhotoCount, uploadJobPhoto } from '@/jobs/photos/service';
import { jobPhotosContext } from '@/jobs/photos/targets';
import { CameraLayer } from '@/jobs/photos/ui/CameraLayer';
import type { Card } from './card';
import type { RunJob } from './types';
import type { CardSheets } from './useCardSheets';

export interface CardPhotos {
  count: number;
  /** Photos that wait to be sent, or are being sent from this card. */
  waiting: number;
  hasFailed: boolean;
  reload: () => void;
  send: (uri: string) => Promise<void>;
}

const NONE = { count: 0, waiting: 0, isUnread: false, hasFailed: false };

/** Smaller and compact cards show no photo rows, so nothing is loaded for them. */
export function useCardPhotos({
  item: { id, status },
  isOffline,
  cardSize = 'full',
  compact,
}: Card): CardPhotos {
  const hasRows = cardSize === 'full' && !compact;
  const known = useRef<Counted>(null);
  const { latest, reload: recount } = useLoad(
    async () => (id && hasRows ? (known.current = await countPhotos(id, isOffline, known.current)) : null),
    // eslint-disable-next-line react/exhaustive-deps -- a new status: photos are often taken at the end
    [id, status, isOffline, hasRows],
  );
  const reload = useCallback(() => {
    forgetPhotoCount(id);
    void recount();
  }, [id, recount]);

  useEffect(() => onJobPhotosChanged((jobId) => jobId === id && reload()), [id, reload]);

  const [sending, setSending] = useState(0);
  // An upload can take a minute. If the card showed nothing meanwhile, people would take the photo again.
  const send = useCallback(
    async (uri: string) => {
      setSending((before) => before + 1);
      await uploadJobPhoto(id, uri);
      await recount();
      setSending((before) => before - 1);
    },
    [id, recount],
  );

  const shown = latest?.id === id ? latest : NONE;
  const { isUnread } = shown;
  // Counts again once waiting changes were sent: then there is a signal.
  useEffect(() => (isUnread ? onReplayed(reload) : undefined), [isUnread, reload]);

  return { ...shown, waiting: shown.waiting + sending, reload, send };
}

interface Counted extends Omit<CardPhotos, 'reload' | 'send'> {
  id: string;
  /** Whether `count` is from an earlier time, as the photos couldn't be read. */
  isUnread: boolean;
}

async function countPhotos(
  id: string,
  isOffline: boolean | undefined,
  known: Counted | null,
): Promise<Counted> {
  const [read, queued] = await Promise.all([fetchJobPhotoCount(id), getQueuedPhotos(id)]);
  const count = read ?? (known?.id === id ? known.count : 0);
  const isUnread = read === null;
  // `isOffline` is as of the last load of the run. Without a signal, a retry would fail too.
  const hasFailed = isUnread && !isOffline && (await mayBeOnline());
  return { id, count, waiting: queued.length, isUnread, hasFailed };
}

export function PhotoRows({ photos, onView }: { photos: CardPhotos; onView: () => void }) {
  const { count, waiting, hasFailed, reload } = photos;
  const [isExpanded, setExpanded] = useState(false);
  if (!count && !waiting && !hasFailed) return null;
  return (
    <View style={styles.rows}>
      {count > 0 ? (
        <Row
          icon="images-outline"
          text={t('jobCard.photosCount', { count })}
          trailing={isExpanded ? 'chevron-up' : 'chevron-down'}
          expanded={isExpanded}
          onPress={() => setExpanded(!isExpanded)}
        />
      ) : null}
      {count > 0 && isExpanded ? (
        <Row
          icon="eye-outline"
          text={t('jobCard.viewPhotos')}
          color={Colors.primary}
          trailing="arrow-forward"
          onPress={onView}
        />
      ) : null}
      {waiting > 0 ? (
        <Row
          icon="cloud-upload-outline"
          text={t('jobCard.photosWaiting', { count: waiting })}
          color={Colors.warningText}
          onPress={() => void retryPendingPhotos(true).then(reload)}
        />
      ) : null}
      {hasFailed ? <RetryRow action="" message={t('jobCard.photosFailed')} onRetry={() => reload()} /> : null}
    </View>
  );
}

interface RowProps {
  icon: IconName;
  text: string;
  color?: string;
  trailing?: IconName;
  expanded?: boolean;
  onPress: () => void;
}

const Row = ({ icon, text, color = Colors.textSecondary, trailing, expanded, onPress }: RowProps) => (
  <Pressable role="button" aria-expanded={expanded} onPress={onPress} style={styles.row}>
    <Icon name={icon} size={20} color={color} />
    <Text style={[styles.text, { color }]}>{text}</Text>
    {trailing ? <Icon name={trailing} size={18} color={color} /> : null}
  </Pressable>
);

// Phones open no picker while the camera is still sliding away.
const GALLERY_DELAY_MS = 350;

interface SheetsProps {
  job: RunJob;
  sheets: CardSheets;
  photos: CardPhotos;
}

export function PhotoSheets({ job, sheets, photos: { reload, send } }: SheetsProps) {
  const { id } = job;
  const [galleryFor, setGalleryFor] = useState<{ id: string }>();

  useEffect(() => {
    if (galleryFor?.id !== id) return;
    const timer = setTimeout(() => {
      setGalleryFor(undefined);
      void addPhoto(id, 'gallery', launchGallery, send);
    }, GALLERY_DELAY_MS);
    return () => clearTimeout(timer);
  }, [galleryFor, id, send]);

  return (
    <>
      <PhotosSheet
        visible={sheets.shown === 'photos'}
        target={id ? { jobId: id } : null}
        capInvoiceId={job.invoice_id}
        context={jobPhotosContext(job)}
        cameraMode="inApp"
        onClose={() => {
          sheets.hide();
          reload();
        }}
      />
      <CameraLayer
        visible={sheets.shown === 'camera'}
        onClose={sheets.hide}
        onCapture={(uri) => void addPhoto(id, 'in_app_camera', async () => uri, send)}
        onPickGallery={() => {
          sheets.hide();
          setGalleryFor({ id });
        }}
      />
    </>
  );
}

async function addPhoto(
  jobId: string,
  mode: 'in_app_camera' | 'gallery',
  pick: () => Promise<string | null>,
  send: CardPhotos['send'],
): Promise<void> {
  logger.logEvent('handle_take_photo', { source: 'JobCard', mode, itemId: jobId || 'null' });
  const uri = jobId && (await pick());
  if (uri) await send(uri);
}

const styles = StyleSheet.create({
  rows: { marginVertical: -6 },
  row: { minHeight: 48, flexDirection: 'row', alignItems: 'center', gap: Spacing.sm, paddingHorizontal: 13 },
  text: { flex: 1, ...boldText(15) },
});
