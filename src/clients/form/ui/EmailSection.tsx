import { useState } from 'react';
import { suggestEmailCorrection } from '@/app/ui/emailCorrection';
import { EmailSuggestion } from '@/app/ui/EmailSuggestion';
import { t } from '@/i18n/messages';
import type { ClientFormProblem } from '../../saving/checks';
import { EMAIL_INPUT, FormField } from './FormField';

interface Props {
  email: string;
  problem: ClientFormProblem | null;
  onChange: (email: string) => void;
}

export function EmailSection({ email, problem, onChange }: Props) {
  // Corrections aren't suggested while typing: an unfinished address can look wrong.
  const [isLeft, setIsLeft] = useState(false);
  const suggestion = isLeft && suggestEmailCorrection(email);
  return (
    <FormField
      {...EMAIL_INPUT}
      label={t('clientForm.email')}
      placeholder="client@example.com"
      value={email}
      problem={problem}
      onChangeText={onChange}
      onFocus={() => setIsLeft(false)}
      onBlur={() => setIsLeft(true)}
    >
      {suggestion ? <EmailSuggestion suggestion={suggestion} onAccept={() => onChange(suggestion)} /> : null}
    </FormField>
  );
}
