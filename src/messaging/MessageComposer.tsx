import { useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { Button } from '@/app/ui/Button';
import { toast } from '@/core/dialogs';
import { Field } from '@/app/ui/Field';
import { InlineError } from '@/app/ui/InlineError';
import { Sheet } from '@/app/ui/Sheet';
import { boldText, Spacing, useTheme } from '@/app/ui/theme';
import { t } from '@/i18n/messages';
import { copyText } from '@/platform/clipboard';
import { openSMS } from './handOff';

interface Props {
  visible: boolean;
  onClose: () => void;
  clientId?: string | null;
  knownContact?: {
    id: string;
    name: string;
    phone: string | null;
    email: string | null;
    use_whatsapp: boolean;
  };
  /** The address of the visit that the message is about. */
  propertyId?: string | null;
  initialChannel?: 'text' | 'email';
  /** Ready to be sent. It may arrive after the sheet has opened. */
  onWayText?: string;
}

/** A message to one client. It isn't sent from here yet: it goes to the phone's texting app, or is copied. */
export const MessageComposer = (props: Props) => (
  <Sheet
    visible={props.visible}
    title={t('phase6.messageClient')}
    closeButton
    keyboardAware
    onClose={props.onClose}
  >
    <Draft {...props} />
  </Sheet>
);

function Draft({ knownContact, propertyId, initialChannel = 'email', onWayText = '', onClose }: Props) {
  const colors = useTheme();
  const [typed, setTyped] = useState<string>();
  const [failure, setFailure] = useState('');
  const isText = initialChannel === 'text';
  const text = typed ?? (isText ? onWayText : '');
  const receiver = [knownContact?.name, isText ? knownContact?.phone : knownContact?.email];
  // A further property may have a contact of its own, which isn't known here.
  const phone = isText && !propertyId ? knownContact?.phone : null;

  function handOff(number: string): void {
    onClose();
    void openSMS(number, text.trim(), '', knownContact?.use_whatsapp);
  }

  async function copy(): Promise<void> {
    try {
      await copyText(text.trim());
      onClose();
      toast(t('common.copied'));
    } catch {
      setFailure(t('common.dbErrFallbackGeneric'));
    }
  }

  return (
    <View style={styles.body}>
      <Text selectable style={[styles.receiver, { color: colors.textSecondary }]}>
        {receiver.filter(Boolean).join(' · ')}
      </Text>
      <Field label={t('phase6.messagePlaceholder')} lines={4} value={text} onChangeText={setTyped} />
      <InlineError message={failure} />
      {phone ? (
        <Button label={t('phase6.send')} icon="open-outline" onPress={() => handOff(phone)} />
      ) : (
        <Button label={t('common.copy')} icon="copy-outline" disabled={!text.trim()} onPress={copy} />
      )}
    </View>
  );
}

const styles = StyleSheet.create({ body: { gap: Spacing.md }, receiver: boldText(16) });
