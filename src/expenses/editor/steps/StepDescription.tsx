import { Field } from '@/app/ui/Field';
import { t } from '@/i18n/messages';
import { StepFooter } from '@/app/ui/StepFooter';
import { MOST_VENDOR_CHARACTERS } from '../form';
import { StepPage } from './StepPage';

interface Props {
  description: string;
  setDescription: (description: string) => void;
  vendor: string;
  /** Without it, nobody is asked for the vendor. */
  setVendor?: (vendor: string) => void;
  onNext: () => void;
  onBack?: () => void;
}

export function StepDescription({ description, setDescription, vendor, setVendor, onNext, onBack }: Props) {
  const isEmpty = !description.trim();
  const returnKey = {
    returnKeyType: 'next',
    submitBehavior: 'submit', // the next step's field takes the keyboard over
    onSubmitEditing: () => !isEmpty && onNext(),
  } as const;
  return (
    <StepPage
      title={t('expenses.whatDidYouBuyTitle')}
      hint={t('expenses.whatDidYouBuyHint')}
      footer={<StepFooter isDisabled={isEmpty} onBack={onBack} onNext={onNext} />}
    >
      <Field
        label={t('expenses.describeExpensePlaceholder')}
        autoFocus
        autoCapitalize="sentences"
        value={description}
        onChangeText={setDescription}
        {...returnKey}
      />
      {setVendor ? (
        <Field
          keepsLabel
          label={t('expenses.vendorPlaceholder')}
          autoCapitalize="words"
          maxLength={MOST_VENDOR_CHARACTERS}
          value={vendor}
          onChangeText={setVendor}
          {...returnKey}
        />
      ) : null}
    </StepPage>
  );
}
