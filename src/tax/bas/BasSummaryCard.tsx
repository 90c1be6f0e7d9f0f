import { useState } from 'react';
import { Text } from 'react-native';
import { useTextStyles } from '@/app/ui/textStyles';
import { useLanguage } from '@/i18n/language';
import { t } from '@/i18n/messages';
import { SettingsGroup } from '@/app/ui/SettingsGroup';
import { daysBetween } from '../../../supabase/functions/_shared/businessDay';
import { BasFigures } from './BasFigures';

interface Props {
  businessId: string;
  /** The first and last day; null for all time. */
  startKey: string | null;
  endKey: string | null;
  country?: string;
  /** Whether the user may mark the period as lodged, and undo this. */
  canLodge: boolean;
  /** Accountants can't undo a lodgement that a member has marked. */
  isAccountant?: boolean;
  /** The figures are loaded again when it changes. */
  revision?: number;
}

/** Two years, one of them a leap year */
const MAX_BAS_PERIOD_DAYS = 731;

/** The activity statement of a period, only for Australian businesses. */
export function BasSummaryCard(props: Props) {
  const { businessId, startKey, endKey, country, canLodge, isAccountant = false, revision = 0 } = props;
  useLanguage();
  const texts = useTextStyles();
  const [isFull, setIsFull] = useState(false);
  if (country !== 'AU') return null;
  return (
    <SettingsGroup padded title={t('bas.title')}>
      {startKey && endKey && daysBetween(startKey, endKey) <= MAX_BAS_PERIOD_DAYS ? (
        <BasFigures
          // A new component for each period, so that it never shows, or lodges, another period's figures.
          key={`${businessId} ${startKey} ${endKey}`}
          businessId={businessId}
          start={startKey}
          end={endKey}
          canLodge={canLodge}
          isAccountant={isAccountant}
          revision={revision}
          isFull={isFull}
          onToggleFull={() => setIsFull(!isFull)}
        />
      ) : (
        <Text style={texts.hint}>{t('bas.periodTooLong')}</Text>
      )}
    </SettingsGroup>
  );
}
