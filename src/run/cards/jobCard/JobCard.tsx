import { memo } from 'react';
import { View } from 'react-native';
import { useHasOperators } from '@/app/useHasOperators';
import { useLanguage } from '@/i18n/language';
import { t } from '@/i18n/messages';
import { WorkCard } from '../WorkCard';
import { fromHomeJob } from '../workItem';
import { type Card, cardOf, explainFailedEmail, openClient } from './card';
import { CardMenu } from './CardMenu';
import { PhotoSheets, useCardPhotos } from './cardPhotos';
import { CardRow } from './CardRow';
import { FullCard } from './FullCard';
import { TimeBlock } from './TimeBlock';
import type { JobCardProps } from './types';
import { useCardSheets } from './useCardSheets';
import { type MainAction, useMainAction } from './useMainAction';

/**
 * The card of one job in a day's run. It saves photos and the job's fixed start time, and messages the client. The host
 * does the rest, in callbacks that must stay the same: each changed prop renders the card again.
 */
export const JobCard = memo(function JobCard(props: JobCardProps) {
  useLanguage();
  useHasOperators();
  const card = cardOf(props);
  const { id, clientId } = card.item;
  return clientId ? <ClientCard key={id} card={card} clientId={clientId} /> : <TimeBlock card={card} />;
});

function ClientCard({ card, clientId }: { card: Card; clientId: string }) {
  const { cardSize = 'full' } = card;
  const sheets = useCardSheets(card);
  const main = useMainAction(card);
  const photos = useCardPhotos(card);
  return (
    <>
      <View role="group" aria-label={card.item.clientName}>
        <CardRow card={card}>
          {cardSize === 'full' ? (
            <FullCard card={card} main={main} sheets={sheets} photos={photos} />
          ) : (
            <SmallCard card={card} size={cardSize} main={main} onMenu={sheets.openMenu} />
          )}
        </CardRow>
      </View>
      <CardMenu card={card} sheets={sheets} clientId={clientId} />
      <PhotoSheets job={card.item} sheets={sheets} photos={photos} />
    </>
  );
}

interface SmallProps {
  card: Card;
  size: 'compact' | 'line';
  main: MainAction;
  onMenu: () => void;
}

function SmallCard({ card, size, main, onMenu }: SmallProps) {
  const { item, action, onMap } = card;
  const model = fromHomeJob(item, card.crew, card.photoCount, card.tzid);
  const isDone = action === 'done' || action === 'done_invoice';
  const button = isDone ? { primary: 'done' as const, primaryLabel: t('term.done') } : { primary: action };
  return (
    <WorkCard
      model={{ ...model, status: { ...model.status, ...button } }}
      size={size}
      listContext="home"
      onPress={onMenu}
      onPrimary={main.press}
      onSecondary={size === 'compact' ? main.pressInvoice : undefined}
      onClientPress={() => openClient(card)}
      onAddressPress={() => onMap?.()}
      onEmailFailedPress={() => void explainFailedEmail(item)}
    />
  );
}
