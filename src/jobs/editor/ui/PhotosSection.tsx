import { useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { InlineError } from '@/app/ui/InlineError';
import { RetryRow } from '@/app/ui/RetryRow';
import { Section } from '@/app/ui/Section';
import { Spacing, useTheme } from '@/app/ui/theme';
import { logger } from '@/core/logging/logger';
import { t } from '@/i18n/messages';
import { PhotoViewer } from '../../photos/PhotoViewer';
import { chooseJobPhoto } from '../../photos/pickers';
import {
  confirmPhotoDeletion,
  deleteJobPhoto,
  togglePhotoSharingDetailed,
  uploadJobPhoto,
} from '../../photos/service';
import type { JobPhoto } from '../../photos/types';
import { AddPhotoButton } from '../../photos/ui/AddPhotoButton';
import { CameraLayer } from '../../photos/ui/CameraLayer';
import { usePhotos } from '../../photos/usePhotos';
import { PhotoThumb } from './PhotoThumb';

interface Props {
  jobId: string;
  canDelete: boolean;
}

export function PhotosSection({ jobId, canDelete }: Props) {
  const colors = useTheme();
  const { photos, failed, reload, noteDeleted, noteShared } = usePhotos({ jobId }, null);
  const [isUploading, setUploading] = useState(false);
  const [error, setError] = useState('');
  const [isCameraOpen, setCameraOpen] = useState(false);
  const [viewer, setViewer] = useState({ isOpen: false, index: 0 });
  const shared = photos.filter((photo) => photo.shared_with_client).length;

  const log = (mode: 'in_app_camera' | 'gallery') =>
    logger.logEvent('handle_take_photo', { source: 'EditJobModal', mode, jobId });

  async function upload(uri: string): Promise<void> {
    setUploading(true);
    const photo = await uploadJobPhoto(jobId, uri);
    setUploading(false);
    if (photo) reload();
  }

  async function addFromGallery(): Promise<void> {
    log('gallery');
    const uri = await chooseJobPhoto();
    if (uri) await upload(uri);
  }

  async function toggleShared(photo: JobPhoto): Promise<void> {
    setError('');
    const next = !photo.shared_with_client;
    const outcome = await togglePhotoSharingDetailed(photo.id, next);
    if (outcome === 'ok') noteShared(photo, next);
    else setError(t(outcome === 'photo_limit' ? 'common.dbErrPhotoLimit' : 'alerts.photoSaveFailed'));
  }

  async function remove(photo: JobPhoto): Promise<void> {
    if ((await confirmPhotoDeletion()) && (await deleteJobPhoto(photo))) noteDeleted(photo);
  }

  return (
    <Section title={t('jobCard.photosLabel')}>
      <View style={styles.row}>
        <AddPhotoButton
          icon="camera"
          label={t('jobCard.camera')}
          busy={isUploading}
          disabled={isUploading}
          onPress={() => setCameraOpen(true)}
        />
        <AddPhotoButton
          icon="images"
          label={t('jobCard.gallery')}
          disabled={isUploading}
          onPress={() => void addFromGallery()}
        />
      </View>
      {photos.length ? (
        <>
          <View style={styles.row}>
            {photos.map((photo, index) => (
              <PhotoThumb
                key={photo.id}
                photo={photo}
                label={`${index + 1} / ${photos.length}`}
                onOpen={() => setViewer({ isOpen: true, index })}
                onToggleShared={() => void toggleShared(photo)}
                onDelete={canDelete ? () => void remove(photo) : undefined}
              />
            ))}
          </View>
          <Text style={[styles.text, { color: shared ? colors.successText : colors.textSecondary }]}>
            {shared
              ? t('jobCard.photosShowingCount', { count: shared, total: photos.length })
              : t('jobCard.photosNoneShowing')}
          </Text>
        </>
      ) : failed ? (
        <RetryRow action="" message={t('jobCard.photosFailed')} onRetry={reload} />
      ) : (
        <Text style={[styles.text, { color: colors.textSecondary }]}>{t('jobCard.noPhotosYet')}</Text>
      )}
      <InlineError message={error} />

      <PhotoViewer
        visible={viewer.isOpen}
        photos={photos}
        initialIndex={viewer.index}
        canDelete={canDelete}
        onClose={() => setViewer({ ...viewer, isOpen: false })}
        onDelete={noteDeleted}
        onToggleShare={noteShared}
      />
      <CameraLayer
        visible={isCameraOpen}
        onCapture={(uri) => {
          log('in_app_camera');
          void upload(uri);
        }}
        onClose={() => setCameraOpen(false)}
      />
    </Section>
  );
}

const styles = StyleSheet.create({
  row: { flexDirection: 'row', flexWrap: 'wrap', gap: Spacing.sm },
  text: { fontSize: 15, lineHeight: 20 },
});
