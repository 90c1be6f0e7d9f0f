import { useState } from 'react';
import { View } from 'react-native';
import { Field } from '@/app/ui/Field';
import { LinkButton } from '@/app/ui/LinkButton';
import { t } from '@/i18n/messages';

interface Props {
  notes: string;
  setNotes: (notes: string) => void;
  /** The notes of a quote describe the offered work. */
  isQuote: boolean;
}

/** The notes of a booking. Most have none, so the field opens with a link. */
export function StepNotes({ notes, setNotes, isQuote }: Props) {
  const isBlank = !notes.trim();
  const [isOpen, setIsOpen] = useState(!isBlank);
  const label = t(isQuote ? 'quickAdd.addQuoteDescription' : 'quickAdd.addBreakdownNotes');
  if (!isOpen) return <LinkButton icon="add" label={label} onPress={() => setIsOpen(true)} />;
  return (
    <View>
      <Field
        label={label}
        placeholder={t(isQuote ? 'quickAdd.quoteDescriptionPlaceholder' : 'quickAdd.breakdownPlaceholder')}
        lines={isQuote ? 5 : 3}
        autoFocus={isBlank}
        autoCorrect
        value={notes}
        onChangeText={setNotes}
      />
      {isBlank ? <LinkButton label={t('common.cancel')} onPress={() => setIsOpen(false)} /> : null}
    </View>
  );
}
