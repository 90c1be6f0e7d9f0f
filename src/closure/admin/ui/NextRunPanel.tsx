import { Text } from 'react-native';
import { Button } from '@/app/ui/Button';
import { Icon } from '@/app/ui/Icon';
import { useTextStyles } from '@/app/ui/textStyles';
import { t, tPlural } from '@/i18n/messages';
import type { ReviewedDay } from '../../day/useReviewedDay';
import { Panel } from './Panel';

interface Props {
  clients: ReviewedDay['nextRun']['clients'];
  isOpen: boolean;
  onToggle: () => void;
  onNotify: () => void;
}

export function NextRunPanel({ clients, isOpen, onToggle, onNotify }: Props) {
  const texts = useTextStyles();
  return (
    <Panel
      title={t('dayClosure.nextRun', { count: clients.length })}
      mark={<Icon name="calendar-outline" size={20} color={texts.label.color} />}
      isOpen={isOpen}
      onToggle={onToggle}
    >
      {clients.map(({ clientName }, place) => (
        <Text key={place} style={texts.body}>
          {clientName}
        </Text>
      ))}
      <Button label={tPlural('dayClosure.notifyClients', clients.length)} onPress={onNotify} />
    </Panel>
  );
}
