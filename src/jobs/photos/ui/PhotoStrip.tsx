import { Image, Pressable, ScrollView, StyleSheet, View } from 'react-native';
import { Icon } from '@/app/ui/Icon';
import { Radius, Spacing, useTheme, useThemedStyles, type ThemePalette } from '@/app/ui/theme';
import { t } from '@/i18n/messages';
import type { JobPhoto } from '../types';

interface Props {
  photos: JobPhoto[];
  onOpen: (index: number) => void;
}

/** Small pictures in a row. An eye marks those that the client sees. */
export function PhotoStrip({ photos, onOpen }: Props) {
  const colors = useTheme();
  const styles = useThemedStyles(makeStyles);
  if (!photos.length) return null;
  return (
    <ScrollView horizontal showsHorizontalScrollIndicator={false} contentContainerStyle={styles.strip}>
      {photos.map(({ id, signedUrl, shared_with_client: isShared }, index) => (
        <Pressable
          key={id}
          role="button"
          aria-label={t(isShared ? 'alerts.showingOnInvoice' : 'alerts.showOnInvoice')}
          onPress={() => onOpen(index)}
        >
          <View style={[styles.tile, !isShared && styles.hidden]}>
            {signedUrl ? <Image source={{ uri: signedUrl }} style={styles.picture} /> : null}
          </View>
          <View style={styles.badge}>
            <Icon
              name={isShared ? 'eye' : 'eye-off'}
              size={14}
              color={isShared ? colors.successText : colors.textSecondary}
            />
          </View>
        </Pressable>
      ))}
    </ScrollView>
  );
}

const TILE = 64;

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    strip: { gap: Spacing.sm },
    tile: {
      width: TILE,
      height: TILE,
      overflow: 'hidden',
      borderRadius: Radius.sm,
      backgroundColor: colors.bgSecondary,
    },
    hidden: { opacity: 0.5 },
    picture: { width: TILE, height: TILE },
    badge: {
      position: 'absolute',
      right: 4,
      bottom: 4,
      padding: 3,
      borderRadius: 10,
      backgroundColor: colors.bgCard,
    },
  });
