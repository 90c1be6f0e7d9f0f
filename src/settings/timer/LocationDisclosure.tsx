import { Text } from 'react-native';
import { Button } from '@/app/ui/Button';
import { Icon } from '@/app/ui/Icon';
import { LinkButton } from '@/app/ui/LinkButton';
import { Sheet } from '@/app/ui/Sheet';
import { SheetContent } from '@/app/ui/SheetContent';
import { useTextStyles } from '@/app/ui/textStyles';
import { useTheme } from '@/app/ui/theme';
import { t } from '@/i18n/messages';

interface Props {
  visible: boolean;
  onReadPolicy: () => void;
  onAgree: () => void;
  onClose: () => void;
}

/** Says what the timer does with the phone's location, before the phone asks for it. */
export function LocationDisclosure({ visible, onReadPolicy, onAgree, onClose }: Props) {
  const texts = useTextStyles();
  const { primary } = useTheme();
  return (
    <Sheet
      visible={visible}
      title={t('settings.autoTimerDisclosureTitle')}
      animationType="fade"
      ownCloseButton
      scrollsItself
      onClose={onClose}
    >
      <SheetContent
        footer={
          <>
            <Button label={t('settings.autoTimerTurnOn')} onPress={onAgree} />
            <Button variant="quiet" label={t('settings.notNow')} onPress={onClose} />
          </>
        }
      >
        <Icon name="location-outline" size={32} color={primary} />
        <Text style={texts.body}>{t('settings.autoTimerDisclosureBody1')}</Text>
        <Text style={texts.body}>{t('settings.autoTimerDisclosureBody2')}</Text>
        <LinkButton label={t('settings.readPrivacyPolicy')} onPress={onReadPolicy} />
      </SheetContent>
    </Sheet>
  );
}
