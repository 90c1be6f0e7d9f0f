import { useEffect, useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { Button } from '@/app/ui/Button';
import { InlineError } from '@/app/ui/InlineError';
import { KeyboardSafeScrollView } from '@/app/ui/KeyboardSafeScrollView';
import { PageSheet } from '@/app/ui/PageSheet';
import { useTextStyles } from '@/app/ui/textStyles';
import { Spacing } from '@/app/ui/theme';
import { useBusy } from '@/app/ui/useOneAtATime';
import { t } from '@/i18n/messages';
import { links } from '@/platform/links';
import { type Contract, contractDisplayState, type ContractEvent } from '../contractRow';
import { CONTRACT_STATE_LABEL, contractFailureText } from '../labels';
import { contractDocumentUrl, listContractEvents } from '../store';
import { Box, Cancellation, Evidence } from './ContractFacts';
import { ContractPaper, paperStyles } from './ContractPaper';
import { eventText, signedText } from './viewerTexts';

interface Props {
  visible: boolean;
  contract: Contract | null;
  onClose: () => void;
}

interface Shown {
  isOpen: boolean;
  contract: Contract | null;
  /** How often a contract was opened. Each time, its history is read again. */
  openings: number;
}

/** A contract that is no longer a draft: its state, evidence, text and history. */
export function ContractViewerModal({ visible, contract, onClose }: Props) {
  const [shown, setShown] = useState<Shown>({ isOpen: false, contract: null, openings: 0 });
  const isOpen = visible && contract !== null;
  if (!isOpen && shown.isOpen) {
    // The caller drops the contract before the modal has slid out.
    setShown({ ...shown, isOpen });
  } else if (isOpen && !(shown.isOpen && shown.contract === contract)) {
    const isReloaded = shown.isOpen && shown.contract?.id === contract.id;
    setShown({ isOpen, contract, openings: shown.openings + (isReloaded ? 0 : 1) });
  }
  return shown.contract ? (
    <Viewer key={shown.openings} isOpen={shown.isOpen} contract={shown.contract} onClose={onClose} />
  ) : null;
}

interface ViewerProps {
  isOpen: boolean;
  contract: Contract;
  onClose: () => void;
}

function Viewer({ isOpen, contract, onClose }: ViewerProps) {
  const texts = useTextStyles();
  const [events, setEvents] = useState<ContractEvent[]>([]);
  const [message, setMessage] = useState('');
  const [isOpeningPdf, whileOpeningPdf] = useBusy();
  const { id, status, source, document_path, rendered, cancellation_notice, rendered_sha256 } = contract;
  const isUpload = source === 'upload';

  useEffect(() => {
    void listContractEvents(id).then((found) => {
      if (found.ok) setEvents(found.value);
      else setMessage(contractFailureText(found));
    });
  }, [id]);

  async function openPdf(path: string): Promise<void> {
    const url = await contractDocumentUrl(path);
    if (!url) return setMessage(t('contracts.errDocumentMissing'));
    await links.open(url).catch(() => setMessage(t('contracts.errFailed')));
  }

  return (
    <PageSheet
      isFullScreen
      visible={isOpen}
      title={contract.title}
      backLabel={t('common.back')}
      onClose={onClose}
    >
      <InlineError variant="banner" message={message} />
      <KeyboardSafeScrollView contentContainerStyle={styles.body}>
        <Text style={texts.heading}>{t(CONTRACT_STATE_LABEL[contractDisplayState(contract)])}</Text>
        {status === 'signed' ? <Evidence contract={contract} /> : null}
        {status === 'cancelled' ? <Cancellation contract={contract} /> : null}
        {isUpload && document_path ? (
          <Button
            variant="quiet"
            label={t('contractPage.openPdf')}
            busy={isOpeningPdf}
            onPress={() => void whileOpeningPdf(() => openPdf(document_path))}
          />
        ) : null}
        {rendered ? (
          <ContractPaper
            rendered={rendered}
            pdfName={isUpload ? contract.document_name : null}
            footer={
              <Text style={paperStyles.signLine}>
                {contract.signed_at ? signedText(contract) : t('contracts.notSignedYet')}
              </Text>
            }
          />
        ) : (
          <Text style={texts.hint}>{t('contracts.notSentYet')}</Text>
        )}
        {cancellation_notice ? (
          <Box>
            <Text role="heading" style={texts.label}>
              {cancellation_notice.heading}
            </Text>
            {cancellation_notice.paragraphs.map((paragraph, index) => (
              <Text key={index} style={texts.hint}>
                {paragraph}
              </Text>
            ))}
          </Box>
        ) : null}
        <View style={styles.history}>
          <Text role="heading" style={texts.label}>
            {t('contracts.historyTitle')}
          </Text>
          {events.map((event) => (
            <Text key={event.id} style={texts.hint}>
              {eventText(event)}
            </Text>
          ))}
          {events.length ? null : <Text style={texts.hint}>{t('contracts.historyEmpty')}</Text>}
        </View>
        {rendered_sha256 ? (
          <Text selectable style={texts.hint}>
            {t('contracts.fingerprint', { hash: rendered_sha256.slice(0, 16) })}
          </Text>
        ) : null}
      </KeyboardSafeScrollView>
    </PageSheet>
  );
}

const styles = StyleSheet.create({
  body: { gap: Spacing.md, padding: Spacing.md },
  history: { gap: Spacing.xs },
});
