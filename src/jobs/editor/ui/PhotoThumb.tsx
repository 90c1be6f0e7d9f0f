import { Image, Pressable, type StyleProp, StyleSheet, View, type ViewStyle } from 'react-native';
import { Icon, type IconName } from '@/app/ui/Icon';
import { Radius, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { successText } from '@/app/ui/tones';
import { t } from '@/i18n/messages';
import type { JobPhoto } from '../../photos/types';

interface Props {
  photo: JobPhoto;
  /** Its place among the others. */
  label: string;
  onOpen: () => void;
  onToggleShared: () => void;
  /** Missing for who may not. */
  onDelete?: () => void;
}

/** A small picture with what can be done to it. */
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
        style={[styles.lowerLeft, isShared && styles.sharedCorner]}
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
  style: StyleProp<ViewStyle>;
  onPress: () => void;
}

function Corner({ icon, label, color, style, onPress }: CornerProps) {
  const styles = useThemedStyles(makeStyles);
  return (
    <Pressable
      role="button"
      aria-label={label}
      hitSlop={6}
      onPress={onPress}
      style={({ pressed }) => [styles.corner, style, pressed && styles.pressed]}
    >
      <Icon name={icon} size={18} color={color} />
    </Pressable>
  );
}

const SIZE = 72;
const CORNER = 32;

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    thumb: { width: SIZE, height: SIZE },
    picture: {
      width: SIZE,
      height: SIZE,
      overflow: 'hidden',
      borderRadius: Radius.sm,
      backgroundColor: colors.bgSecondary,
    },
    corner: {
      position: 'absolute',
      width: CORNER,
      height: CORNER,
      alignItems: 'center',
      justifyContent: 'center',
      borderRadius: CORNER / 2,
      backgroundColor: colors.bgCard,
    },
    lowerLeft: { bottom: 0, left: 0 },
    upperRight: { top: 0, right: 0 },
    pressed: { opacity: 0.5 },
    sharedCorner: { backgroundColor: colors.successBg },
    shared: { color: successText(colors) },
    hidden: { color: colors.textSecondary },
    danger: { color: colors.danger },
  });
