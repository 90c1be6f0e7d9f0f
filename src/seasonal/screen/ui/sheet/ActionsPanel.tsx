import { ActivityIndicator, Pressable, StyleSheet, Text, View } from 'react-native';
import { Icon, type IconName } from '@/app/ui/Icon';
import { textStyles } from '@/app/ui/textStyles';
import { Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { panel } from '@/app/ui/panel';
import { getRegionalUrl } from '@/core/backend/state';
import { getBusinessToday } from '@/core/businessDay';
import { isOwnerOrOffice } from '@/core/identity';
import { t } from '@/i18n/messages';
import { buildInvoiceViewUrl, buildPdfInvoiceUrl } from '@/app/site/invoiceLinks';
import { goesToPhoneOnly } from '../../offerActions';
import type { SheetProps } from '../SeasonalSheet';
import { isRunning } from '../stages';
import { openPage } from './openPage';
import { type AgreementAction, useAgreementActions } from './useAgreementActions';
import type { OfferValidity } from './useOfferValidity';

export function ActionsPanel(props: SheetProps & { validity: OfferValidity }) {
  const { agreement, validity, onClose, onOpenClient } = props;
  const { clientId, stage, shareToken } = agreement;
  const styles = useThemedStyles(makeStyles);
  const { running, run } = useAgreementActions(props);
  const isBilling = isRunning(agreement) && agreement.billingStatus === 'processing';
  const isOpenOffer = isOwnerOrOffice() && !!agreement.quoteId && (stage === 'sent' || stage === 'draft');
  const mayRedate = isOpenOffer && validity.isExpired && agreement.startDate >= getBusinessToday();
  const mayEnd = isOwnerOrOffice() && isRunning(agreement) && !isBilling;
  if (!onOpenClient && !shareToken && !isOpenOffer && !mayEnd && !isBilling) return null;

  const action = (name: AgreementAction) => ({ busy: running === name, onPress: () => run(name) });
  const emailKey = stage === 'draft' ? 'seasonals.emailOffer' : 'seasonals.emailAgain';
  const sendKey = goesToPhoneOnly(agreement) ? 'contracts.sendSms' : emailKey;
  const offerPage = () =>
    stage === 'draft' ? buildPdfInvoiceUrl(shareToken, getRegionalUrl()) : buildInvoiceViewUrl(shareToken);

  return (
    <View style={styles.panel}>
      {onOpenClient ? (
        <ActionRow
          icon="person-outline"
          label={t('seasonals.openClient')}
          onPress={() => {
            onClose();
            onOpenClient(clientId);
          }}
        />
      ) : null}
      {shareToken ? (
        <ActionRow
          icon="eye-outline"
          label={t('seasonals.viewOffer')}
          onPress={() => openPage(offerPage())}
        />
      ) : null}
      {mayRedate ? (
        <ActionRow icon="calendar-outline" label={t('quoteExpiry.resendNewDate')} {...action('redate')} />
      ) : null}
      {isOpenOffer && !validity.isExpired ? (
        <ActionRow icon="send-outline" label={t(sendKey)} {...action('send')} />
      ) : null}
      {isOpenOffer ? (
        <ActionRow
          danger
          icon="close-circle-outline"
          label={t('seasonals.withdraw')}
          {...action('withdraw')}
        />
      ) : null}
      {mayEnd ? (
        <ActionRow danger icon="stop-circle-outline" label={t('seasonals.end')} {...action('end')} />
      ) : null}
      {isBilling ? <Text style={styles.hint}>{t('client.seasonalBillingInProgress')}</Text> : null}
    </View>
  );
}

interface RowProps {
  icon: IconName;
  label: string;
  /** Ends or withdraws something. */
  danger?: boolean;
  /** The action is running, so its row can't be pressed. */
  busy?: boolean;
  onPress: () => void;
}

function ActionRow({ icon, label, danger, busy, onPress }: RowProps) {
  const styles = useThemedStyles(makeStyles);
  const { color } = danger ? styles.danger : styles.label;
  return (
    <Pressable
      role="button"
      aria-label={label}
      aria-busy={busy}
      disabled={busy}
      onPress={onPress}
      style={({ pressed }) => [styles.row, pressed && styles.pressed]}
    >
      {busy ? <ActivityIndicator color={color} /> : <Icon name={icon} size={20} color={color} />}
      <Text style={[styles.label, { color }]}>{label}</Text>
    </Pressable>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    panel: panel(colors),
    row: { minHeight: 48, flexDirection: 'row', alignItems: 'center', gap: 12 },
    pressed: { opacity: 0.5 },
    label: { ...textStyles(colors).label, flexShrink: 1, marginRight: Spacing.sm },
    hint: textStyles(colors).hint,
    danger: { color: colors.danger },
  });
