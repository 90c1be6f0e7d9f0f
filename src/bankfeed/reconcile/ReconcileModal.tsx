import { Text } from 'react-native';
import { Sheet } from '@/app/ui/Sheet';
import { useTextStyles } from '@/app/ui/textStyles';
import { useLanguage } from '@/i18n/language';
import { t } from '@/i18n/messages';

interface Props {
  visible: boolean;
  /** Only CSV statements are offered. */
  csvOnly?: boolean;
  onClose: () => void;
  /** The chosen matches have been confirmed. */
  onCompleted: () => void;
}

/** Statements can't be matched to invoices yet: the sheet says so, and only closes. */
export function ReconcileModal({ visible, onClose }: Props) {
  useLanguage();
  const texts = useTextStyles();
  return (
    <Sheet closeButton title={t('phase7.matchStatement')} visible={visible} onClose={onClose}>
      <Text style={texts.body}>{t('whatCan.comingSoon')}</Text>
    </Sheet>
  );
}
