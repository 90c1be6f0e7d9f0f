import { type ComponentRef, useCallback, useRef, useState } from 'react';
import { Pressable, StyleSheet, Text, useWindowDimensions, View } from 'react-native';
import { chosenState } from '@/app/ui/chosenState';
import { Icon } from '@/app/ui/Icon';
import { IconButton } from '@/app/ui/IconButton';
import { boldText, Radius, Shadows, Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { useLoad } from '@/app/ui/useLoad';
import { t } from '@/i18n/messages';
import { ModalLayer } from '@/platform/layers';
import { storage } from '@/platform/storage';

const SIZES = [
  { size: 'full', labelKey: 'phase2.large', pictureHeight: 30 },
  { size: 'compact', labelKey: 'phase2.medium', pictureHeight: 20 },
  { size: 'line', labelKey: 'phase2.small', pictureHeight: 12 },
] as const;

export type CardSize = (typeof SIZES)[number]['size'];

const isCardSize = (value: unknown): value is CardSize => SIZES.some(({ size }) => size === value);

const cardSizeKey = (list: string): string => `card_size:${list}`;

/** How large a list's cards are on this phone. Show the size control only once `ready` is true. */
export function useCardSize(list: string, fallback: CardSize) {
  const { data: stored = fallback, isLoading } = useLoad(async () => {
    const size = await storage.get(cardSizeKey(list));
    return isCardSize(size) ? size : fallback;
  }, [list, fallback]);
  const [picked, setPicked] = useState<{ list: string; fallback: CardSize; size: CardSize }>();
  const isPicked = picked?.list === list && picked.fallback === fallback;

  const setSize = useCallback(
    (size: CardSize) => {
      setPicked({ list, fallback, size });
      storage.set(cardSizeKey(list), size).catch(() => {});
    },
    [list, fallback],
  );
  return { size: isPicked ? picked.size : stored, setSize, ready: !isLoading };
}

const POPOVER = { width: 186, room: 180, margin: 12 };

interface Extent {
  width: number;
  height: number;
}

/** Under the button and flush with its right edge, but always inside the window. */
export function popoverPlace(button: Extent & { x: number; y: number }, window: Extent) {
  const { width, room, margin } = POPOVER;
  return {
    top: Math.min(button.y + button.height + 4, window.height - room),
    left: Math.max(margin, Math.min(button.x + button.width, window.width - margin) - width),
  };
}

export function CardSizeToggle({ size, onChange }: { size: CardSize; onChange: (size: CardSize) => void }) {
  const styles = useThemedStyles(makeStyles);
  const window = useWindowDimensions();
  const button = useRef<ComponentRef<typeof View>>(null);
  const [isOpen, setIsOpen] = useState(false);
  const [place, setPlace] = useState({ top: 80, left: 16 });
  const close = () => setIsOpen(false);

  function open(): void {
    button.current?.measureInWindow((x, y, width, height) =>
      setPlace(popoverPlace({ x, y, width, height }, window)),
    );
    setIsOpen(true);
  }

  function pick(picked: CardSize): void {
    onChange(picked);
    close();
  }

  return (
    <>
      <IconButton
        icon="grid-outline"
        color={styles.label.color}
        ref={button}
        label={t('phase2.cardSize')}
        onPress={open}
      />
      <ModalLayer
        transparent
        visible={isOpen}
        animationType="fade"
        aria-label={t('phase2.cardSize')}
        onRequestClose={close}
      >
        <Pressable
          role="button"
          aria-label={t('common.close')}
          onPress={close}
          style={StyleSheet.absoluteFill}
        />
        <View style={[styles.popover, place]}>
          {SIZES.map((option) => (
            <Pressable
              key={option.size}
              role="button"
              {...chosenState(option.size === size)}
              onPress={() => pick(option.size)}
              style={styles.option}
            >
              <View style={[styles.picture, { height: option.pictureHeight }]} />
              <Text style={styles.label}>{t(option.labelKey)}</Text>
              {option.size === size ? <Icon name="checkmark" size={20} color={styles.label.color} /> : null}
            </Pressable>
          ))}
        </View>
      </ModalLayer>
    </>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    popover: {
      ...Shadows.raised,
      position: 'absolute',
      width: POPOVER.width,
      paddingVertical: Spacing.xs,
      borderWidth: 1,
      borderColor: colors.border,
      borderRadius: Radius.md,
      backgroundColor: colors.bgCard,
    },
    option: { minHeight: 52, flexDirection: 'row', alignItems: 'center', gap: 12, paddingHorizontal: 12 },
    picture: { width: 30, borderWidth: 1.5, borderColor: colors.textSecondary, borderRadius: 4 },
    label: { flex: 1, ...boldText(16), color: colors.textPrimary },
  });
