import { Text } from 'react-native';
import { Button } from '@/app/ui/Button';
import { useTextStyles } from '@/app/ui/textStyles';
import { t } from '@/i18n/messages';
import { TonedLine } from '../../../ui/TonedLine';
import { unsentIds } from '../../bulkEmail';
import type { NoticesSent } from '../../sendNotices';
import { resultLines } from '../resultLines';
import { SheetContent } from '@/app/ui/SheetContent';
import type { NotifyWizard } from '../useNotifyWizard';

interface Props {
  wizard: NotifyWizard;
  sent: NoticesSent;
  onDone: () => void;
}

/** The texts that the user sends from the phone are opened here, one by one. */
export function ResultStep({ wizard, sent: { outcome, phoneTexts }, onDone }: Props) {
  const { openedCount, isBusy } = wizard;
  const texts = useTextStyles();
  const total = phoneTexts.length;
  const next = phoneTexts[openedCount];
  const canRetry = !!outcome.ownWords && unsentIds(outcome.ownWords).length > 0;
  const names = new Map([...wizard.clients, ...wizard.visits].map(({ clientId, name }) => [clientId, name]));
  return (
    <SheetContent
      footer={
        <Button label={t('common.done')} variant={next || canRetry ? 'quiet' : 'main'} onPress={onDone} />
      }
    >
      <Text role="heading" style={texts.heading}>
        {t('phase6.result')}
      </Text>
      {resultLines(outcome, (id) => names.get(id) ?? t('clients.unnamed')).map((line) => (
        <TonedLine key={line.text} {...line} />
      ))}
      {canRetry ? (
        <Button
          label={isBusy ? t('phase6.sending') : t('bulkEmail.retry')}
          disabled={isBusy}
          onPress={wizard.retryUnsentEmails}
        />
      ) : null}
      {next ? (
        <Button
          label={t('notify.openText', { current: openedCount + 1, total, name: next.name })}
          disabled={isBusy}
          onPress={wizard.openNextText}
        />
      ) : null}
      {total > 0 && !next ? (
        <TonedLine tone="success" text={t('phaseB2.openedCount', { count: total })} />
      ) : null}
    </SheetContent>
  );
}
