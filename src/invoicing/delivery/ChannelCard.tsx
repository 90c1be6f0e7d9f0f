import type { IconName } from '@/app/ui/Icon';
import {
  channelDetail,
  channelLabel,
  type ClientChannel,
  type PhoneAndEmail,
  sendsEmail,
} from './clientChannels';
import { ChoiceCard } from '@/app/ui/ChoiceCard';
import { UndeliveredEmailLine } from './UndeliveredEmailLine';

interface Props {
  channel: ClientChannel;
  contacts: PhoneAndEmail;
  checked?: boolean;
  /** The client's e-mail address is known not to receive our mail. */
  emailUndelivered?: boolean;
  onFixEmail?: () => void;
  onPress: () => void;
}

const ICONS: Record<ClientChannel, IconName> = {
  sms: 'chatbubble-outline',
  email: 'mail-outline',
  both: 'paper-plane-outline',
  share: 'share-outline',
  charge: 'flash',
};

/** If e-mail wouldn't arrive, the channels that use it are disabled. The e-mail card says why. */
export const ChannelCard = ({ channel, contacts, checked, emailUndelivered, onFixEmail, onPress }: Props) => (
  <>
    <ChoiceCard
      icon={ICONS[channel]}
      title={channelLabel(channel)}
      detail={channelDetail(channel, contacts)}
      variant={channel === 'charge' && checked !== false ? 'charge' : 'plain'}
      checked={checked}
      disabled={emailUndelivered && sendsEmail(channel)}
      onPress={onPress}
    />
    {emailUndelivered && channel === 'email' ? (
      <UndeliveredEmailLine email={contacts.clientEmail} onPress={onFixEmail} />
    ) : null}
  </>
);
