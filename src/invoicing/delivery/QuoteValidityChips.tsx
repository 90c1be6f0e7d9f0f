import { Chip } from '@/app/ui/Chip';
import { useLanguage } from '@/i18n/language';
import { getDateLocale } from '@/i18n/locale';
import { t } from '@/i18n/messages';
import { formatQuoteDay, QUOTE_VALID_DAY_OPTIONS, type QuoteValidityChoice } from '../quotes/quoteValidity';
import { LabelledChips } from './LabelledChips';

export interface ValidityField {
  value: QuoteValidityChoice;
  onChange: (choice: QuoteValidityChoice) => void;
  /** The quote's current last day, offered as a choice. */
  keepDay?: string | null;
}

interface Props extends ValidityField {
  title?: string;
  testIDPrefix?: string;
}

export function QuoteValidityChips(props: Props) {
  const { value, onChange, keepDay, title, testIDPrefix = 'quote-valid' } = props;
  useLanguage();
  const chip = (choice: QuoteValidityChoice, label: string) => (
    <Chip
      key={choice}
      fills
      label={label}
      selected={choice === value}
      onPress={() => onChange(choice)}
      testID={`${testIDPrefix}-${choice}`}
    />
  );
  return (
    <LabelledChips label={title || t('quoteExpiry.validFor')}>
      {keepDay
        ? chip('keep', t('quoteExpiry.keepDate', { date: formatQuoteDay(keepDay, getDateLocale()) }))
        : null}
      {chip('none', t('quoteExpiry.noExpiry'))}
      {QUOTE_VALID_DAY_OPTIONS.map((days) => chip(days, t('quoteExpiry.days', { days })))}
    </LabelledChips>
  );
}
