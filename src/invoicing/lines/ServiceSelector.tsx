import { type ReactNode, useContext, useEffect, useRef, useState } from 'react';
import { Platform, Pressable, ScrollView, StyleSheet, Text, View } from 'react-native';
import { Field } from '@/app/ui/Field';
import { IconButton } from '@/app/ui/IconButton';
import { ListBelowField } from '@/app/ui/KeyboardSafeScrollView';
import { boldText, Radius, Shadows, Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { amountText } from '@/core/money';
import { useLanguage } from '@/i18n/language';
import { t } from '@/i18n/messages';

/** A service that is suggested for a line's description. */
export interface ServicePreset {
  name: string;
  /** Empty if there is none. */
  price: string | number;
  /** In minutes. */
  duration?: number | string;
}

interface Props {
  value: string;
  /** Called with typed text alone, or with a preset's name, price and length. */
  onSelect: (description: string, price?: string | number, durationMinutes?: number) => void;
  presets?: readonly ServicePreset[];
  /** Beside the field. */
  children?: ReactNode;
}

/** The list closes a moment after the field loses the focus, so that a tap on the list still counts. */
const CLOSING_MS = 200;

/** The field for a line's description, with a list of presets. */
export function ServiceSelector({ value, onSelect, presets = [], children }: Props) {
  useLanguage();
  const styles = useThemedStyles(makeStyles);
  const [field, setField] = useState({ value, text: value });
  if (field.value !== value) setField({ value, text: value });
  const { text } = field;
  const [isOpen, setIsOpen] = useState(false);
  const closing = useRef<ReturnType<typeof setTimeout>>(undefined);
  const listRef = useContext(ListBelowField);
  const stay = () => clearTimeout(closing.current);
  useEffect(() => stay, []);

  function show(next: boolean): void {
    stay();
    setIsOpen(next);
  }

  function type(next: string): void {
    setField({ value, text: next });
    onSelect(next);
    show(true);
  }

  function pick({ name, price, duration }: ServicePreset): void {
    setField({ value, text: name });
    onSelect(name, price, minutesOf(duration));
    show(false);
  }

  const query = text.trim().toLowerCase();
  const found = presets.filter(({ name }) => name.toLowerCase().includes(query));
  return (
    <View style={isOpen && styles.raised}>
      <Text style={styles.label}>{t('quickAdd.description')}</Text>
      <View style={styles.row}>
        <View style={styles.field}>
          <Field
            label={t('quickAdd.description')}
            placeholder={t(
              presets.length ? 'quickAdd.typeOrSelectService' : 'settings.serviceNamePlaceholder',
            )}
            value={text}
            onChangeText={type}
            onFocus={() => show(true)}
            onBlur={() => (closing.current = setTimeout(() => setIsOpen(false), CLOSING_MS))}
          >
            {presets.length ? (
              <IconButton
                icon={isOpen ? 'chevron-up' : 'chevron-down'}
                size={20}
                color={styles.label.color}
                label={t('quickAdd.selectService')}
                aria-expanded={isOpen}
                onPress={() => show(!isOpen)}
                style={styles.chevron}
              />
            ) : null}
          </Field>
        </View>
        {children}
      </View>
      {isOpen && (found.length || query) ? (
        <ScrollView
          ref={listRef}
          nestedScrollEnabled
          keyboardShouldPersistTaps="handled"
          style={[styles.list, !found.length && styles.passive]}
        >
          {found.map((preset, index) => (
            <Pressable
              key={index}
              role="button"
              onPress={() => pick(preset)}
              style={({ pressed }) => [styles.entry, pressed && styles.pressed]}
            >
              <Text style={styles.name}>{preset.name}</Text>
              {preset.price === '' ? null : <Text style={styles.price}>{amountText(preset.price)}</Text>}
            </Pressable>
          ))}
          {found.length ? null : (
            <Text style={styles.custom}>{t('quickAdd.useCustomService', { query: text })}</Text>
          )}
        </ScrollView>
      ) : null}
    </View>
  );
}

function minutesOf(duration: ServicePreset['duration']): number | undefined {
  const minutes = Math.round(Number(duration));
  return minutes > 0 && minutes < Infinity ? minutes : undefined;
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    raised: { zIndex: 1 },
    label: { ...boldText(14), marginBottom: Spacing.xs, color: colors.textSecondary },
    row: { flexDirection: 'row', alignItems: 'center', gap: Spacing.sm },
    field: { flex: 1 },
    chevron: { height: 50 },
    list: {
      // Android scrolls no list that stands outside of its parent, so there it moves the price down.
      ...(Platform.OS === 'android' ? null : { position: 'absolute', top: '100%', left: 0, right: 0 }),
      maxHeight: 276,
      borderWidth: 1,
      borderColor: colors.borderStrong,
      borderRadius: Radius.md,
      backgroundColor: colors.bgCard,
      ...Shadows.raised,
    },
    // If no preset matches, taps go through to the field below.
    passive: { pointerEvents: 'none' },
    entry: {
      minHeight: 48,
      flexDirection: 'row',
      alignItems: 'center',
      gap: Spacing.md,
      paddingHorizontal: Spacing.md,
      paddingVertical: Spacing.sm,
    },
    pressed: { backgroundColor: colors.bgSecondary },
    name: { flex: 1, fontSize: 16, color: colors.textPrimary },
    price: { ...boldText(16), color: colors.textPrimary },
    custom: { padding: Spacing.md, fontSize: 16, color: colors.textSecondary },
  });
