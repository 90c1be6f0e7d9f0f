import { Text } from 'react-native';
import { MILEAGE_ENABLED } from '@/app/menu/switches';
import { openOnTop } from '@/app/navigation/ref';
import { Button } from '@/app/ui/Button';
import { useTextStyles } from '@/app/ui/textStyles';
import { getCachedCountry } from '@/core/identity';
import { t } from '@/i18n/messages';
import { MileageReportLine } from '@/mileage/MileageReportLine';
import { SettingsGroup } from '@/app/ui/SettingsGroup';
import { isMileageCountry } from '@/utils/mileage/country';

interface Props {
  /** The first and last day of the report beside it. */
  startKey?: string | null;
  endKey?: string | null;
  /** A new number loads the deduction again. */
  revision?: number;
}

/** The period's mileage deduction, and a button to the log. Renders nothing in countries without a log. */
export function MileagePanel({ startKey = null, endKey = null, revision }: Props) {
  const texts = useTextStyles();
  const country = getCachedCountry() ?? undefined;
  if (!MILEAGE_ENABLED || !isMileageCountry(country)) return null;
  return (
    <SettingsGroup padded>
      <Text role="heading" style={texts.label}>
        {t('mileage.title')}
      </Text>
      <Text style={texts.quiet}>{t('mileage.entryBody')}</Text>
      <MileageReportLine country={country} startKey={startKey} endKey={endKey} revision={revision} />
      <Button variant="quiet" label={t('mileage.open')} onPress={() => openOnTop('Mileage')} />
    </SettingsGroup>
  );
}
