import { Image, Pressable, type StyleProp, StyleSheet, View, type ViewStyle } from 'react-native';
import { Icon, type IconName } from '@/app/ui/Icon';
import { Radius, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { t } from '@/i18n/messages';
import type { JobPhoto } from '../../photos/types';

interface Props {
  photo: JobPhoto;
  /** The photo's position, such as "2 / 5". */
  label: string;
  onOpen: () => void;
  onToggleShared: () => void;
  /** Missing for crew members. */
  onDelete?: () => void;
}

export function PhotoThumb({ photo, label, onOpen, onToggleShared, onDelete }: Props) {
  const styles = useThemedStyles(makeStyles);
  const { signedUrl, shared_with_client: isShared } = photo;
  return (
    <View role="group" aria-label={label} style={styles.thumb}>
      <Pressable role="button" aria-label={t('jobCard.viewPhotos')} onPress={onOpen} style={styles.picture}>
        {signedUrl ? <Image source={{ uri: signedUrl }} style={styles.picture} /> : null}
      </Pressable>
      <Corner
        icon={isShared ? 'eye' : 'eye-off'}
        label={t(isShared ? 'alerts.showingOnInvoice' : 'alerts.showOnInvoice')}
        color={isShared ? styles.shared.color : styles.hidden.color}
        isTinted={isShared}
        style={styles.lowerLeft}
        onPress={onToggleShared}
      />
      {onDelete ? (
        <Corner
          icon="trash-outline"
          label={t('common.delete')}
          color={styles.danger.color}
          style={styles.upperRight}
          onPress={onDelete}
        />
      ) : null}
    </View>
  );
}

interface CornerProps {
  icon: IconName;
  label: string;
  color: string;
  isTinted?: boolean;
  style: StyleProp<ViewStyle>;
  onPress: () => void;
}

function Corner({ icon, label, color, isTinted, style, onPress }: CornerProps) {
  const styles = useThemedStyles(makeStyles);
  return (
    <Pressable
      role="button"
      aria-label={label}
      onPress={onPress}
      style={({ pressed }) => [styles.corner, style, pressed && styles.pressed]}
    >
      <View style={[styles.disc, isTinted && styles.tinted]}>
        <Icon name={icon} size={18} color={color} />
      </View>
    </Pressable>
  );
}

const SIZE = 72;
const DISC = 32;
const BUTTON = 48;

const centred = { alignItems: 'center', justifyContent: 'center' } as const;

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    // Two buttons wide, so that the buttons neither overlap in the middle of the picture nor reach into the next photo.
    thumb: { width: 2 * BUTTON, height: 2 * BUTTON, ...centred },
    picture: {
      width: SIZE,
      height: SIZE,
      overflow: 'hidden',
      borderRadius: Radius.sm,
      backgroundColor: colors.bgSecondary,
    },
    corner: { position: 'absolute', width: BUTTON, height: BUTTON, ...centred },
    disc: { width: DISC, height: DISC, ...centred, borderRadius: DISC / 2, backgroundColor: colors.bgCard },
    lowerLeft: { bottom: 0, left: 0 },
    upperRight: { top: 0, right: 0 },
    pressed: { opacity: 0.5 },
    tinted: { backgroundColor: colors.successBg },
    shared: { color: colors.successText },
    hidden: { color: colors.textSecondary },
    danger: { color: colors.danger },
  });
