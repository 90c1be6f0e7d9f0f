import { useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { Button } from '@/app/ui/Button';
import { FieldScrollView, KeyboardSafeScrollView } from '@/app/ui/KeyboardSafeScrollView';
import { KeyboardSafeView } from '@/app/ui/KeyboardSafeView';
import { popupStyles } from '@/app/ui/popupStyles';
import { textStyles } from '@/app/ui/textStyles';
import { boldText, Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { useBusy, useOneAtATime } from '@/app/ui/useOneAtATime';
import { forgetOpenedPage } from '@/app/navigation/pageAddress';
import { signOutByHand } from '@/auth/signOut';
import { closeAuBankFeeds } from '@/bankfeed/connections/connectionsData';
import { money } from '@/core/money';
import { DataError, isOfflineFailure, messageOf } from '@/core/net';
import { t, tPlural } from '@/i18n/messages';
import { ModalLayer } from '@/platform/layers';
import { exportInvoicesAsCSV } from '@/tax/exports/exportLists';
import { SettingRow } from '@/app/ui/SettingRow';
import { accountDeletionErrorKey } from './accountDeletionErrorKey';
import { ConfirmDeletionStep, DELETION_WORD } from './ConfirmDeletionStep';
import { countOwnRecords, deleteOwnAccount, type OwnCounts } from './deletionData';
import { DeleteReasonStep, type DeletionAnswer } from './DeleteReasonStep';

type Step = 'reason' | 'losses' | 'export' | 'confirm';

const UNANSWERED: DeletionAnswer = { reason: null, details: '' };

/** Lets an owner delete the account with the whole business, in four steps. */
export function DeleteAccountRow() {
  const styles = useThemedStyles(makeStyles);
  const [isOpen, setIsOpen] = useState(false);
  const [step, setStep] = useState<Step>('reason');
  const [answer, setAnswer] = useState(UNANSWERED);
  const [counts, setCounts] = useState<OwnCounts>({ clients: 0, jobs: 0, invoices: 0, balanceCents: 0 });
  const [isDeleting, whileDeleting] = useBusy();
  const title = t('settings.deleteAccount');
  const close = () => setIsOpen(false);

  const initiateDeleteFlow = useOneAtATime(async () => {
    setCounts(await countOwnRecords());
    setAnswer(UNANSWERED);
    setStep('reason');
    setIsOpen(true);
  });

  async function executeDelete(): Promise<string | undefined> {
    let failure: string | undefined;
    await whileDeleting(async () => {
      failure = await deleteBusiness(answer);
    });
    return failure;
  }

  return (
    <>
      <SettingRow
        destructive
        icon="trash-outline"
        title={title}
        chevron={false}
        onPress={() => void initiateDeleteFlow()}
      />
      <ModalLayer
        transparent
        visible={isOpen}
        animationType="slide"
        aria-label={title}
        onRequestClose={() => (isDeleting ? undefined : close())}
      >
        <KeyboardSafeView style={styles.backdrop}>
          <View style={[styles.card, step === 'reason' && styles.tall]}>
            {step === 'reason' ? (
              <KeyboardSafeScrollView contentContainerStyle={styles.body}>
                <DeleteReasonStep
                  answer={answer}
                  onChange={setAnswer}
                  onContinue={() => setStep('losses')}
                  onCancel={close}
                />
              </KeyboardSafeScrollView>
            ) : (
              <FieldScrollView key={step} contentContainerStyle={styles.body}>
                <Text aria-hidden style={styles.sign}>
                  {SIGNS[step]}
                </Text>
                {step === 'losses' ? (
                  <Losses counts={counts} onContinue={() => setStep('export')} onCancel={close} />
                ) : step === 'export' ? (
                  <ExportFirst onContinue={() => setStep('confirm')} onCancel={close} />
                ) : (
                  <ConfirmDeletionStep
                    title={t('settings.finalConfirmationTitle')}
                    sentences={[
                      ...payOutFirst(counts.balanceCents),
                      t('settings.finalConfirmationBody', { word: DELETION_WORD }),
                    ]}
                    buttonLabel={t('settings.deleteMyAccount')}
                    isDeleting={isDeleting}
                    remove={executeDelete}
                    onCancel={close}
                  />
                )}
              </FieldScrollView>
            )}
          </View>
        </KeyboardSafeView>
      </ModalLayer>
    </>
  );
}

function payOutFirst(balanceCents: number | null): string[] {
  if (balanceCents === null) return [t('settings.deleteCheckCardAccount')];
  return balanceCents > 0 ? [t('settings.deletePayOutFirst', { amount: money(balanceCents) })] : [];
}

const SIGNS = { losses: '⚠️', export: '📋', confirm: '🛑' };

/** Returns why the business wasn't deleted, or may not have been. */
async function deleteBusiness(answer: DeletionAnswer): Promise<string | undefined> {
  if ((await closeAuBankFeeds()) === 'retry') return t(accountDeletionErrorKey('', false, true));
  try {
    await deleteOwnAccount(answer);
  } catch (error) {
    // The database's errors have a code. Without one, the business may have been deleted.
    const isUnknown = isOfflineFailure(error) || (error instanceof DataError && !error.code);
    return t(accountDeletionErrorKey(messageOf(error), isUnknown, false));
  }
  forgetOpenedPage();
  await signOutByHand('settings_delete_account');
}

interface StepProps {
  onContinue: () => void;
  onCancel: () => void;
}

function Losses({ counts, onContinue, onCancel }: StepProps & { counts: OwnCounts }) {
  const styles = useThemedStyles(makeStyles);
  return (
    <>
      <Text role="heading" style={styles.title}>
        {t('settings.deleteAccountTitle')}
      </Text>
      <Text style={styles.text}>{t('settings.deleteAccountBody')}</Text>
      <View>
        <Text style={styles.loss}>{tPlural('settings.deleteAccountClients', counts.clients)}</Text>
        <Text style={styles.loss}>{tPlural('settings.deleteAccountJobs', counts.jobs)}</Text>
        <Text style={styles.loss}>{tPlural('settings.deleteAccountInvoices', counts.invoices)}</Text>
      </View>
      <Text style={styles.warning}>{t('settings.deleteCannotUndo')}</Text>
      <Button variant="danger" label={t('settings.iUnderstandContinue')} onPress={onContinue} />
      <Button variant="quiet" label={t('common.cancel')} onPress={onCancel} />
    </>
  );
}

function ExportFirst({ onContinue, onCancel }: StepProps) {
  const styles = useThemedStyles(makeStyles);
  return (
    <>
      <Text role="heading" style={styles.title}>
        {t('settings.exportDataFirstTitle')}
      </Text>
      <Text style={styles.text}>{t('settings.exportDataFirstBody')}</Text>
      <Button label={t('settings.exportInvoicesCsv')} onPress={() => void exportInvoicesAsCSV()} />
      <Button variant="danger" label={t('settings.skipDeleteAnyway')} onPress={onContinue} />
      <Button variant="quiet" label={t('common.cancel')} onPress={onCancel} />
    </>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    backdrop: popupStyles(colors).backdrop,
    card: { ...popupStyles(colors).card, maxWidth: 360, maxHeight: '85%' },
    // For the list of reasons: it scrolls within the card, so that the keyboard covers nothing.
    tall: { height: '85%' },
    body: { gap: Spacing.md, padding: Spacing.md },
    sign: { fontSize: 40, textAlign: 'center' },
    title: { ...textStyles(colors).heading, textAlign: 'center' },
    text: { ...textStyles(colors).body, textAlign: 'center' },
    loss: { ...boldText(16), lineHeight: 24, textAlign: 'center', color: colors.textPrimary },
    warning: { ...boldText(16), textAlign: 'center', color: colors.danger },
  });
