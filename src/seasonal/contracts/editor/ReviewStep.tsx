import { Text, View } from 'react-native';
import { Button } from '@/app/ui/Button';
import { useTextStyles } from '@/app/ui/textStyles';
import { Spacing } from '@/app/ui/theme';
import { t } from '@/i18n/messages';
import { availableChannels } from '@/invoicing/sendChannels';
import { CONTRACT_SEND_LABEL } from '../labels';
import { ContractPaper, paperStyles } from '../ui/ContractPaper';
import { StepBody } from './StepBody';
import type { Composer } from './useComposer';

/** The contract as the client will read it, and the ways to send it. */
export function ReviewStep({ composer }: { composer: Composer }) {
  const { terms, running, isUnconfirmed } = composer;
  const { name, phone, email } = terms.client;
  const texts = useTextStyles();
  const isOff = running !== null || isUnconfirmed;
  return (
    <StepBody>
      <Text style={texts.hint}>{t('contracts.reviewHint', { name: name || t('contracts.theClient') })}</Text>
      <ContractPaper
        rendered={composer.rendered}
        pdfName={composer.documentName}
        footer={<Text style={paperStyles.signLine}>{t('contracts.clientSignsHere')}</Text>}
      />
      {isUnconfirmed ? <Text style={texts.hint}>{t('contracts.errSendOutcomeUnknown')}</Text> : null}
      <View style={{ gap: Spacing.sm }}>
        <Text role="heading" style={texts.label}>
          {t('contracts.sendBy')}
        </Text>
        {availableChannels({ hasPhone: !!phone, hasEmail: !!email }).map((channel) => (
          <Button
            key={channel}
            label={t(CONTRACT_SEND_LABEL[channel])}
            disabled={isOff}
            busy={running === channel}
            onPress={() => void composer.send(channel)}
          />
        ))}
        <Button
          variant="quiet"
          label={t('contracts.saveDraft')}
          disabled={isOff}
          busy={running === 'save'}
          onPress={() => void composer.saveDraft()}
        />
      </View>
    </StepBody>
  );
}
