import { useContext, useEffect, useRef, useState } from 'react';
import {
  ActivityIndicator,
  FlatList,
  Pressable,
  StyleSheet,
  Text,
  useWindowDimensions,
  View,
  type NativeScrollEvent,
  type NativeSyntheticEvent,
} from 'react-native';
import { SafeAreaInsetsContext } from 'react-native-safe-area-context';
import { Icon } from '@/app/ui/Icon';
import { boldText, dark, Radius, Spacing } from '@/app/ui/theme';
import { t } from '@/i18n/messages';
import { ModalLayer } from '@/platform/layers';
import { canSaveToGallery } from './gallery';
import type { JobPhoto } from './types';
import { PhotoPage } from './ui/PhotoPage';
import { OVER_PICTURE, ViewerButton } from './ui/ViewerButton';
import { useViewerActions } from './useViewerActions';

interface Props {
  visible: boolean;
  photos: JobPhoto[];
  initialIndex?: number;
  onClose: () => void;
  /** Called after the photo was deleted. The caller removes it from its list. */
  onDelete?: (photo: JobPhoto) => void;
  canDelete?: boolean;
  /** Called after the change was saved. The caller updates its list. */
  onToggleShare?: (photo: JobPhoto, shared: boolean) => void;
}

export const PhotoViewer = ({ visible, initialIndex = 0, ...props }: Props) => (
  <ModalLayer
    transparent
    visible={visible}
    animationType="fade"
    aria-label={t('photosSheet.jobTitle')}
    onRequestClose={props.onClose}
  >
    <View style={styles.screen}>
      {/* Mounted anew to start at `initialIndex`. */}
      {visible ? <Viewer key={initialIndex} initialIndex={initialIndex} {...props} /> : null}
    </View>
  </ModalLayer>
);

function Viewer({
  photos,
  initialIndex,
  onClose,
  onDelete,
  canDelete = true,
  onToggleShare,
}: Omit<Props, 'visible'> & { initialIndex: number }) {
  const { width } = useWindowDimensions();
  const [height, setHeight] = useState(0);
  const insets = useContext(SafeAreaInsetsContext);
  const [page, setPage] = useState(initialIndex);
  // If the photo at the end of the list was deleted, the photo before it is shown.
  const index = Math.min(page, photos.length - 1);
  const photo = photos[index];
  const { isShown, isSharing, saving, isDeleting, banner, ...actions } = useViewerActions({
    photo,
    onToggleShare,
    onDeleted(deleted) {
      onDelete?.(deleted);
      if (photos.length === 1) onClose();
    },
  });

  const pager = useRef<FlatList<JobPhoto>>(null);
  useEffect(() => {
    pager.current?.scrollToOffset({ offset: index * width, animated: false });
    // eslint-disable-next-line react/exhaustive-deps -- not for `index`, which changes when the user swipes
  }, [photos.length, width]);

  function notePage({ nativeEvent }: NativeSyntheticEvent<NativeScrollEvent>): void {
    const place = nativeEvent.contentOffset.x / width;
    // Between two pages the swipe isn't over.
    if (Math.abs(place - Math.round(place)) < 0.01) setPage(Math.round(place));
  }

  return (
    <>
      <FlatList
        ref={pager}
        horizontal
        pagingEnabled
        showsHorizontalScrollIndicator={false}
        data={photos}
        keyExtractor={({ id }) => id}
        renderItem={({ item }) => <PhotoPage signedUrl={item.signedUrl} size={{ width, height }} />}
        getItemLayout={(_photos, place) => ({ length: width, offset: width * place, index: place })}
        initialScrollIndex={Math.max(index, 0)}
        windowSize={3}
        onLayout={({ nativeEvent }) => setHeight(nativeEvent.layout.height)}
        onScroll={notePage}
        scrollEventThrottle={16}
        tabIndex={0} // the arrow keys then turn the pages
        style={styles.pager}
      />
      <View style={[styles.header, { top: (insets?.top ?? 0) + Spacing.sm }]}>
        <View style={styles.start}>
          {photos.length ? <Text style={styles.counter}>{`${index + 1} / ${photos.length}`}</Text> : null}
        </View>
        {photo?.signedUrl && canSaveToGallery() ? (
          <ViewerButton
            icon={saving === 'saved' ? 'checkmark' : 'download-outline'}
            color={saving === 'saved' ? dark.success : undefined}
            label={t('common.save')}
            busy={saving === 'saving'}
            onPress={() => void actions.saveToGallery()}
          />
        ) : null}
        {canDelete ? (
          <ViewerButton
            icon="trash-outline"
            color={dark.danger}
            label={t('common.delete')}
            busy={isDeleting}
            onPress={() => void actions.remove()}
          />
        ) : null}
        <ViewerButton icon="close" label={t('common.close')} onPress={onClose} />
      </View>
      {photo ? (
        <View style={[styles.footer, { paddingBottom: Math.max(insets?.bottom ?? 0, Spacing.md) }]}>
          <Pressable
            role="button"
            disabled={isSharing}
            aria-busy={isSharing}
            onPress={() => void actions.toggleShare()}
            style={[styles.share, isShown && styles.shared]}
          >
            {isSharing ? (
              <ActivityIndicator color={dark.white} />
            ) : (
              <Icon name={isShown ? 'eye' : 'eye-off'} size={22} color={dark.white} />
            )}
            <Text style={styles.shareLabel}>
              {t(isShown ? 'alerts.showingOnInvoice' : 'alerts.showOnInvoice')}
            </Text>
          </Pressable>
          <Text style={styles.hint}>
            {t(isShown ? 'alerts.clientWillSeePhoto' : 'alerts.tapToShowOnInvoice')}
          </Text>
        </View>
      ) : null}
      {banner ? (
        <Text role="alert" style={styles.banner}>
          {banner}
        </Text>
      ) : null}
    </>
  );
}

const styles = StyleSheet.create({
  screen: { flex: 1, backgroundColor: '#0a0a0a' },
  pager: { flex: 1 },
  header: {
    position: 'absolute',
    right: Spacing.md,
    left: Spacing.md,
    flexDirection: 'row',
    alignItems: 'center',
    gap: Spacing.sm,
  },
  start: { flex: 1, alignItems: 'flex-start' },
  counter: {
    paddingVertical: Spacing.xs,
    paddingHorizontal: Spacing.sm,
    borderRadius: Radius.sm,
    ...boldText(18),
    color: dark.white,
    backgroundColor: OVER_PICTURE,
  },
  footer: { gap: Spacing.sm, paddingTop: Spacing.md, paddingHorizontal: Spacing.md },
  share: {
    minHeight: 52,
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'center',
    gap: Spacing.sm,
    borderRadius: Radius.md,
    backgroundColor: dark.borderStrong,
  },
  shared: { backgroundColor: dark.successStrong },
  shareLabel: { ...boldText(17), color: dark.white },
  hint: { ...boldText(15), textAlign: 'center', color: dark.textSecondary },
  banner: {
    position: 'absolute',
    right: Spacing.md,
    bottom: 160,
    left: Spacing.md,
    padding: 12,
    borderRadius: Radius.md,
    ...boldText(16),
    textAlign: 'center',
    color: dark.white,
    backgroundColor: dark.bgSecondary,
    pointerEvents: 'none',
  },
});
