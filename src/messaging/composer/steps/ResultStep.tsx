import { Button } from '@/app/ui/Button';
import { Section } from '@/app/ui/Section';
import { t } from '@/i18n/messages';
import { TonedLine } from '../../ui/TonedLine';
import { resultLines } from '../resultLines';
import type { ComposerResult, Draft } from '../types';

interface Props {
  draft: Draft;
  result: ComposerResult;
  onDone: () => void;
}

export const ResultStep = ({ draft, result, onDone }: Props) => (
  <>
    <Section title={t('phase6.result')}>
      {resultLines(result, draft.clientsById).map((line, index) => (
        <TonedLine key={index} {...line} />
      ))}
    </Section>
    <Button label={t('common.done')} onPress={onDone} />
  </>
);
