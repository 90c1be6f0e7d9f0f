/*
 * Shows a popup card with the ways to add clients and reports the one pressed. The rows come from
 * one table, which also gives the type of the reported choice. The sheet keeps no state of its
 * own: its parent shows and hides it through `visible` and acts on the choice.
 */
import { Pressable, StyleSheet, Text } from 'react-native';
import { Icon } from '@/app/ui/Icon';
import { PopupCard } from '@/app/ui/PopupCard';
import { boldText, Radius, Spacing, type ThemePalette, useTheme, useThemedStyles } from '@/app/ui/theme';
import { t } from '@/i18n/messages';
import { contacts } from '@/platform/contacts';

/**
 * The order here is the order on the sheet. `as const` keeps each `choice` a literal, without
 * which `AddChoice` would be plain `string`.
 */
const CHOICES = [
  { choice: 'manual', labelKey: 'clients.manualEntry', icon: 'create-outline' },
  { choice: 'import_contacts', labelKey: 'clients.importContacts', icon: 'person-circle-outline' },
  { choice: 'import_list', labelKey: 'clients.importMany', icon: 'documents-outline' },
] as const;

/**
 * A new entry in `CHOICES` joins this union by itself, so code that takes an `AddChoice` has to
 * cope with it.
 */
export type AddChoice = (typeof CHOICES)[number]['choice'];

interface Props {
  visible: boolean;
  onClose: () => void;
  onChosen: (choice: AddChoice) => void;
}

export function AddSheet({ visible, onClose, onChosen }: Props) {
  const colors = useTheme();
  const styles = useThemedStyles(makeStyles);

  function choose(choice: AddChoice): void {
    // Closing comes first, so that whatever `onChosen` opens has the last word on the parent's
    // state.
    onClose();
    onChosen(choice);
  }

  // Where `contacts.isPresent` is false, the row for the phone's contacts is left out and two rows
  // remain.
  return (
    <PopupCard visible={visible} label={t('clients.addClient')} onClose={onClose} style={styles.card}>
      <Text role="heading" style={styles.title}>
        {t('clients.addClient')}
      </Text>
      {CHOICES.filter(({ choice }) => choice !== 'import_contacts' || contacts.isPresent).map(
        ({ choice, labelKey, icon }) => (
          <Pressable
            key={choice}
            role="button"
            onPress={() => choose(choice)}
            style={({ pressed }) => [styles.choice, pressed && styles.pressed]}
          >
            <Icon name={icon} size={24} color={colors.primary} />
            <Text style={styles.label}>{t(labelKey)}</Text>
            <Icon name="chevron-forward" size={18} color={colors.textSecondary} />
          </Pressable>
        ),
      )}
    </PopupCard>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    card: { padding: Spacing.lg },
    title: { marginBottom: Spacing.sm, ...boldText(20), color: colors.textPrimary },
    choice: {
      minHeight: 60,
      flexDirection: 'row',
      alignItems: 'center',
      gap: 12,
      paddingHorizontal: Spacing.md,
      borderRadius: Radius.md,
      backgroundColor: colors.bgTertiary,
    },
    pressed: { opacity: 0.5 },
    label: { flex: 1, ...boldText(17), paddingTop: 2, color: colors.textPrimary },
  });
