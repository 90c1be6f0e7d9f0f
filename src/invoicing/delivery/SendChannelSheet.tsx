import { Pressable, StyleSheet, Text, View } from 'react-native';
import { Button } from '@/app/ui/Button';
import { Icon } from '@/app/ui/Icon';
import { Sheet } from '@/app/ui/Sheet';
import { Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { useLanguage } from '@/i18n/language';
import { t } from '@/i18n/messages';
import type { SendChannel } from '../sendChannels';
import type { DeliveryMode } from '../types';
import { type ClientChannel, type PhoneAndEmail, sendsEmail } from './clientChannels';
import { ChannelCard } from './ChannelCard';
import { SaveOrDownloadButtons } from './SaveOrDownloadButtons';

export interface SendChannelSheetProps extends PhoneAndEmail {
  visible: boolean;
  onClose: () => void;
  clientName?: string | null;

  channels: readonly SendChannel[];
  canCharge: boolean;
  selected: DeliveryMode | null;
  onSelect: (channel: ClientChannel) => void;
  emailUndelivered?: boolean;
  onFixEmail?: () => void;

  /** The channel can be kept for the client's next documents. */
  canRemember: boolean;
  remember: boolean;
  onToggleRemember: () => void;

  busy?: boolean;
  canSend?: boolean;
  canSave?: boolean;
  sendLabel: string;
  onSend: () => void;
  draftLabel: string;
  onSaveDraft: () => void;
  onDownloadPdf: () => void;
}

export function SendChannelSheet(props: SendChannelSheetProps) {
  const { channels, selected, remember, canSend = true } = props;
  useLanguage();
  const styles = useThemedStyles(makeStyles);
  const client = props.clientName?.trim();
  const title = client ? t('invoiceWizard.sendToClient', { client }) : t('invoiceWizard.sendHow');
  const offered: readonly ClientChannel[] = props.canCharge ? [...channels, 'charge'] : channels;

  return (
    <Sheet visible={props.visible} title={title} maxShare={0.92} onClose={props.onClose}>
      <View style={styles.list}>
        <View role="radiogroup" aria-label={title} style={styles.list}>
          {offered.map((channel) => (
            <ChannelCard
              key={channel}
              channel={channel}
              contacts={props}
              checked={channel === selected}
              emailUndelivered={props.emailUndelivered}
              onFixEmail={props.onFixEmail}
              onPress={() => props.onSelect(channel)}
            />
          ))}
        </View>
        {props.canRemember && selected !== 'charge' ? (
          <Pressable
            role="checkbox"
            aria-checked={remember}
            onPress={props.onToggleRemember}
            style={styles.remember}
          >
            <Icon
              name={remember ? 'checkbox' : 'square-outline'}
              size={24}
              color={styles.rememberText.color}
            />
            <Text style={styles.rememberText}>
              {t('invoiceWizard.rememberChannelFor', { client: client || t('invoiceWizard.thisClient') })}
            </Text>
          </Pressable>
        ) : null}
        <Button
          label={props.sendLabel}
          busy={props.busy}
          disabled={!canSend || (props.emailUndelivered && sendsEmail(selected))}
          onPress={props.onSend}
          style={[styles.send, selected === 'charge' && styles.charge]}
        />
        <SaveOrDownloadButtons
          draftLabel={props.draftLabel}
          disabled={props.busy || props.canSave === false}
          onSaveDraft={props.onSaveDraft}
          onDownloadPdf={props.onDownloadPdf}
        />
      </View>
    </Sheet>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    list: { gap: Spacing.sm },
    remember: { minHeight: 48, flexDirection: 'row', alignItems: 'center', gap: Spacing.sm },
    rememberText: { flex: 1, fontSize: 15, lineHeight: 20, color: colors.textPrimary },
    send: { minHeight: 52 },
    charge: { backgroundColor: colors.stripe },
  });
