import { useEffect, useRef, useState } from 'react';
import { ActivityIndicator, StyleSheet, Text, View } from 'react-native';
import { RetryRow } from '@/app/ui/RetryRow';
import { boldText, Radius, Spacing, useTheme, useThemedStyles, type ThemePalette } from '@/app/ui/theme';
import { isOwnerOrOffice } from '@/core/identity';
import { t, tPlural } from '@/i18n/messages';
import { sharedPhotosText } from './panelTexts';
import { PhotoViewer } from './PhotoViewer';
import { chooseJobPhoto, launchGallery, takeJobPhoto } from './pickers';
import { invoicePhotosAtLimit, photoTargetKey } from './targets';
import { INVOICE_PHOTO_LIMIT, type PhotoTarget } from './types';
import { AddPhotoButton } from './ui/AddPhotoButton';
import { CameraLayer } from './ui/CameraLayer';
import { PhotosLine } from './ui/PhotosLine';
import { PhotoStrip } from './ui/PhotoStrip';
import { useAddPhoto } from './useAddPhoto';
import { usePhotos } from './usePhotos';

export interface PhotosSummary {
  /** Photos that show on the invoice. */
  shared: number;
  /** All photos of the target. */
  total: number;
  failed: boolean;
  loading: boolean;
}

interface Props {
  /** If null, nothing is shown. */
  target: PhotoTarget | null;
  /** The invoice whose photo limit applies. */
  capInvoiceId?: string | null;
  /** "invoice": new photos show on the invoice at once. "job": they start hidden. */
  context?: 'invoice' | 'job';
  variant?: 'wizard' | 'sheet';
  cameraMode?: 'system' | 'inApp';
  /** Called after each photo that was uploaded. */
  onAdded?: () => void;
  /** Called after each attempt to add a photo, and after each change of one. */
  onChanged?: () => void;
  onSummary?: (summary: PhotosSummary) => void;
}

/** The camera's screen has to be gone before a phone opens its gallery. */
const CAMERA_CLOSING_MS = 350;

export function PhotosPanel({ target, ...props }: Props) {
  const { onSummary } = props;
  const isEmpty = !target;
  useEffect(() => {
    if (isEmpty) onSummary?.({ shared: 0, total: 0, failed: false, loading: false });
    // eslint-disable-next-line react/exhaustive-deps -- a new `onSummary` needs no call
  }, [isEmpty]);

  // Each target gets its own panel, so that a late answer for another target is ignored.
  return target ? <Panel key={photoTargetKey(target)} target={target} {...props} /> : null;
}

function Panel({
  target,
  capInvoiceId = null,
  context = 'invoice',
  variant = 'wizard',
  cameraMode = 'system',
  onAdded,
  onChanged,
  onSummary,
}: Props & { target: PhotoTarget }) {
  const colors = useTheme();
  const styles = useThemedStyles(makeStyles);
  const { photos, failed, queued, sharedElsewhere, isLoading, reload, retry, ...list } = usePhotos(
    target,
    capInvoiceId,
  );
  const { isUploading, banner, store, add } = useAddPhoto({
    target,
    isShared: context === 'invoice',
    onAdded,
    onTried() {
      onChanged?.();
      reload();
    },
  });
  const [viewer, setViewer] = useState({ isOpen: false, index: 0 });
  const [isCameraOpen, setCameraOpen] = useState(false);
  const openingGallery = useRef<ReturnType<typeof setTimeout>>(undefined);
  useEffect(() => () => clearTimeout(openingGallery.current), []);

  const shared = sharedElsewhere + photos.filter((photo) => photo.shared_with_client).length;
  const showing = Math.min(shared, INVOICE_PHOTO_LIMIT);
  const isBlocked = context === 'invoice' && invoicePhotosAtLimit(shared);
  const heldBack = queued.filter((photo) => photo.blockedReason === 'photo_limit');
  const waiting = queued.filter((photo) => !heldBack.includes(photo));

  useEffect(() => {
    onSummary?.({ shared: showing, total: photos.length, failed, loading: isLoading });
    // eslint-disable-next-line react/exhaustive-deps -- a new `onSummary` needs no call
  }, [showing, photos.length, failed, isLoading]);

  const closeCamera = () => setCameraOpen(false);

  return (
    <View style={[styles.card, variant === 'sheet' && styles.inSheet, showing > 0 && styles.highlighted]}>
      {failed ? (
        <RetryRow message={t('invoicePhotos.loadFailed')} onRetry={reload} />
      ) : (
        <PhotosLine
          icon={showing ? 'eye' : 'images-outline'}
          text={sharedPhotosText({ target, context, photos, shared })}
          color={showing ? colors.successText : colors.textSecondary}
        />
      )}
      <PhotoStrip photos={photos} onOpen={(index) => setViewer({ isOpen: true, index })} />
      {waiting.length ? (
        <PhotosLine
          icon="cloud-upload-outline"
          text={tPlural('invoicePhotos.waitingToUpload', waiting.length)}
          color={colors.warningText}
          // Only stalled photos need a retry: the others are sent automatically.
          onRetry={waiting.some((photo) => photo.stalled) ? retry : undefined}
        />
      ) : null}
      {heldBack.length ? (
        <PhotosLine
          icon="hand-left-outline"
          text={tPlural('photosSheet.blockedByLimit', heldBack.length, { limit: INVOICE_PHOTO_LIMIT })}
          color={colors.warningText}
          onRetry={retry}
        />
      ) : null}
      <View style={styles.buttons}>
        <AddPhotoButton
          icon="camera"
          label={t('jobCard.camera')}
          busy={isUploading}
          disabled={isUploading || isBlocked}
          onPress={() => (cameraMode === 'inApp' ? setCameraOpen(true) : void add(takeJobPhoto))}
        />
        <AddPhotoButton
          icon="images"
          label={t('jobCard.gallery')}
          disabled={isUploading || isBlocked}
          onPress={() => void add(chooseJobPhoto)}
        />
        {isLoading && !isUploading ? <ActivityIndicator color={colors.textSecondary} /> : null}
      </View>
      {isBlocked ? (
        <Text style={styles.note}>{t('invoicePhotos.atLimit', { limit: INVOICE_PHOTO_LIMIT })}</Text>
      ) : null}
      {banner ? (
        <Text role="status" style={[styles.note, styles[banner.tone]]}>
          {banner.text}
        </Text>
      ) : null}

      <PhotoViewer
        visible={viewer.isOpen}
        photos={photos}
        initialIndex={viewer.index}
        canDelete={isOwnerOrOffice()}
        onClose={() => setViewer({ ...viewer, isOpen: false })}
        onDelete={(photo) => {
          list.noteDeleted(photo);
          onChanged?.();
        }}
        onToggleShare={(photo, isShared) => {
          list.noteShared(photo, isShared);
          onChanged?.();
        }}
      />
      <CameraLayer
        visible={isCameraOpen}
        onCapture={(uri) => void store(uri)}
        onClose={closeCamera}
        onPickGallery={() => {
          closeCamera();
          openingGallery.current = setTimeout(() => void add(launchGallery), CAMERA_CLOSING_MS);
        }}
      />
    </View>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    card: {
      gap: 12,
      padding: Spacing.md,
      borderWidth: 1,
      borderColor: colors.border,
      borderRadius: Radius.md,
      backgroundColor: colors.bgCard,
    },
    inSheet: { marginVertical: Spacing.md },
    highlighted: { borderColor: colors.success, backgroundColor: colors.successBg },
    buttons: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', gap: Spacing.sm },
    note: { ...boldText(15), color: colors.warningText },
    ok: { color: colors.successText },
    warn: { color: colors.warningText },
    error: { color: colors.danger },
  });
