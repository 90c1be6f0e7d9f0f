/*
 * Edits a list of phones or emails, one field per entry. The list belongs to the parent: typing,
 * removing and adding each hand it a new array.
 */
import { CloseButton } from '@/app/ui/CloseButton';
import { Field } from '@/app/ui/Field';
import { LinkButton } from '@/app/ui/LinkButton';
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

/**
 * Entries have no id, so the index serves as key; a key made from the text would replace the field
 * at each keystroke. Changes find their entry by identity, which keeps two equal numbers apart.
 * Only an entry added to an empty list starts as the default.
 */
export function ContactList({ kind, list, onChange }: Props) {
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
          <CloseButton
            label={t(remove)}
            size={20}
            onPress={() => onChange(list.filter((other) => other !== entry))}
          />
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
