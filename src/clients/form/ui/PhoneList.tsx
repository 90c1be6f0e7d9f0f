import { Pressable, StyleSheet, Text, View } from 'react-native';
import { chosenState } from '@/app/ui/chosenState';
import { Field } from '@/app/ui/Field';
import { Icon } from '@/app/ui/Icon';
import { IconButton } from '@/app/ui/IconButton';
import { LinkButton } from '@/app/ui/LinkButton';
import { boldText, Radius, Spacing, type ThemePalette, useTheme, useThemedStyles } from '@/app/ui/theme';
import { getPhonePlaceholder } from '@/i18n/locale';
import { t } from '@/i18n/messages';
import type { ClientPhone } from '../../types';
import { cleanPhone, makeEmptyPhone, MOST_PHONES, PHONE_LABELS, withDefault } from '../contactText';
import { Labelled } from './FormField';

const LABEL_KEYS = {
  Personal: 'clientForm.personal',
  Work: 'clientForm.work',
  Other: 'clientForm.other',
} as const;

interface Props {
  phones: ClientPhone[];
  country: string;
  onChange: (phones: ClientPhone[]) => void;
}

export function PhoneList({ phones, country, onChange }: Props) {
  const styles = useThemedStyles(makeStyles);
  return (
    <Labelled label={t('clientForm.phoneNumbers')}>
      {phones.map((entry, index) => (
        <PhoneBlock
          key={index}
          name={t('clientForm.phoneNumber', { number: index + 1 })}
          entry={entry}
          sample={getPhonePlaceholder(country)}
          onChange={(change) =>
            onChange(phones.map((other) => (other === entry ? { ...entry, ...change } : other)))
          }
          onDefault={() => onChange(withDefault(phones, entry))}
          onRemove={
            phones.length > 1
              ? () => onChange(withDefault(phones.filter((other) => other !== entry)))
              : undefined
          }
        />
      ))}
      {phones.length < MOST_PHONES ? (
        <LinkButton
          icon="add"
          label={t('clientForm.addPhone')}
          onPress={() => onChange([...phones, makeEmptyPhone()])}
          style={styles.add}
        />
      ) : null}
    </Labelled>
  );
}

interface BlockProps {
  name: string;
  entry: ClientPhone;
  sample: string;
  onChange: (change: Partial<ClientPhone>) => void;
  onDefault: () => void;
  onRemove?: () => void;
}

function PhoneBlock({ name, entry, sample, onChange, onDefault, onRemove }: BlockProps) {
  const colors = useTheme();
  const styles = useThemedStyles(makeStyles);
  const { use_whatsapp } = entry;
  return (
    <View role="group" aria-label={name}>
      <View style={styles.chips}>
        {PHONE_LABELS.map((label) => (
          <SmallChip
            key={label}
            label={t(LABEL_KEYS[label])}
            isChosen={label === entry.label}
            onPress={() => onChange({ label })}
          />
        ))}
        <SmallChip label={t('clientForm.default')} isChosen={entry.is_default} ticks onPress={onDefault} />
      </View>
      <View style={styles.number}>
        <View style={styles.field}>
          <Field
            label={name}
            placeholder={sample}
            inputMode="tel"
            autoComplete="off"
            value={entry.phone}
            onChangeText={(text) => onChange({ phone: cleanPhone(text) })}
          />
        </View>
        <Pressable
          role="switch"
          aria-label="WhatsApp"
          aria-checked={use_whatsapp}
          onPress={() => onChange({ use_whatsapp: !use_whatsapp })}
          style={[styles.square, use_whatsapp && styles.whatsapp]}
        >
          <Icon name="logo-whatsapp" size={24} color={use_whatsapp ? colors.white : colors.textSecondary} />
        </Pressable>
        {onRemove ? (
          <IconButton
            icon="trash-outline"
            color={colors.danger}
            label={t('phase5b.removePhone')}
            onPress={onRemove}
            style={styles.square}
          />
        ) : null}
      </View>
    </View>
  );
}

interface ChipProps {
  label: string;
  isChosen: boolean;
  /** For the chip "Default", which stands apart from the labels and shows a tick. */
  ticks?: boolean;
  onPress: () => void;
}

/** In English, four chips fit in a line. The touch area is taller than the chip. */
function SmallChip({ label, isChosen, ticks, onPress }: ChipProps) {
  const styles = useThemedStyles(makeStyles);
  const { color, backgroundColor } = styles[!isChosen ? 'plain' : ticks ? 'ticked' : 'chosen'];
  return (
    <Pressable
      role="button"
      {...chosenState(isChosen)}
      onPress={onPress}
      style={[styles.reach, ticks && styles.apart]}
    >
      <View style={[styles.chip, { backgroundColor }]}>
        {ticks && isChosen ? <Icon name="checkmark" size={14} color={color} /> : null}
        <Text style={[styles.chipLabel, { color }]}>{label}</Text>
      </View>
    </Pressable>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    chips: { flexDirection: 'row', flexWrap: 'wrap', columnGap: 6 },
    reach: { minWidth: 48, minHeight: 48, justifyContent: 'center' },
    apart: { marginLeft: 'auto' },
    chip: {
      minHeight: 34,
      flexDirection: 'row',
      alignItems: 'center',
      justifyContent: 'center',
      gap: 2,
      paddingHorizontal: 11,
      borderRadius: 17,
    },
    chipLabel: boldText(14),
    plain: { color: colors.textPrimary, backgroundColor: colors.bgSecondary },
    chosen: { color: colors.bgCard, backgroundColor: colors.textPrimary },
    ticked: { color: colors.primaryDark, backgroundColor: colors.infoBg },
    number: { flexDirection: 'row', gap: Spacing.sm },
    field: { flex: 1 },
    square: {
      width: 52,
      alignItems: 'center',
      justifyContent: 'center',
      borderRadius: Radius.md,
      backgroundColor: colors.bgSecondary,
    },
    whatsapp: { backgroundColor: colors.whatsapp },
    add: { alignSelf: 'flex-start', marginBottom: -Spacing.sm, marginTop: -Spacing.xs },
  });
