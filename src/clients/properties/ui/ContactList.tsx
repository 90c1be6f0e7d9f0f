import { Pressable, StyleSheet } from 'react-native';
import { Field } from '@/app/ui/Field';
import { Icon } from '@/app/ui/Icon';
import { LinkButton } from '@/app/ui/LinkButton';
import { useTheme } from '@/app/ui/theme';
import { t } from '@/i18n/messages';
import type { ContactKind, PropertyContact } from '../contacts';

const KINDS = {
  phone: {
    label: 'onboarding.phone',
    add: 'phase5b.addPhone',
    remove: 'phase5b.removePhone',
    inputMode: 'tel',
  },
  email: {
    label: 'quickAdd.email',
    add: 'phase5b.addEmail',
    remove: 'phase5b.removeEmail',
    inputMode: 'email',
  },
} as const;

interface Props {
  kind: ContactKind;
  list: PropertyContact[];
  onChange: (list: PropertyContact[]) => void;
}

export function ContactList({ kind, list, onChange }: Props) {
  const { textSecondary } = useTheme();
  const { label, add, remove, inputMode } = KINDS[kind];
  return (
    <>
      {list.map((entry, index) => (
        <Field
          key={index}
          label={t(label)}
          inputMode={inputMode}
          autoCapitalize="none"
          value={entry[kind] ?? ''}
          onChangeText={(text) =>
            onChange(list.map((other) => (other === entry ? { ...entry, [kind]: text } : other)))
          }
        >
          <Pressable
            role="button"
            aria-label={t(remove)}
            onPress={() => onChange(list.filter((other) => other !== entry))}
            style={styles.remove}
          >
            <Icon name="close" size={20} color={textSecondary} />
          </Pressable>
        </Field>
      ))}
      <LinkButton
        icon="add"
        label={t(add)}
        onPress={() => onChange([...list, { label: null, [kind]: '', is_default: !list.length }])}
      />
    </>
  );
}

const styles = StyleSheet.create({
  remove: { width: 48, height: 48, alignItems: 'center', justifyContent: 'center' },
});
