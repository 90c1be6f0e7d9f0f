import { Text } from 'react-native';
import { canUploadContractPdf } from '@/app/capabilities';
import { ChoiceCard } from '@/app/ui/ChoiceCard';
import { useTextStyles } from '@/app/ui/textStyles';
import { t } from '@/i18n/messages';
import type { Contract } from '../contractRow';
import { StepBody } from './StepBody';

/** The two ways to write a contract. */
export function ChooseStep({ onChoose }: { onChoose: (source: Contract['source']) => void }) {
  const { hint } = useTextStyles();
  const canUpload = canUploadContractPdf();
  return (
    <StepBody>
      <ChoiceCard
        icon="document-text-outline"
        title={t('contracts.useTemplate')}
        detail={t('contracts.useTemplateBody')}
        onPress={() => onChoose('template')}
      />
      <ChoiceCard
        icon="cloud-upload-outline"
        title={t('contracts.uploadOwn')}
        detail={t(canUpload ? 'contracts.uploadOwnBody' : 'contracts.uploadNeedsBuild')}
        disabled={!canUpload}
        onPress={() => onChoose('upload')}
      />
      <Text style={hint}>{t('contracts.neverRequired')}</Text>
    </StepBody>
  );
}
