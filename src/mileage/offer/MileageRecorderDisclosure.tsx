/*
 * Asks for consent in a sheet that explains the use of location, with an extra section if job
 * timers are switched on too. It only reports the answer: the caller controls `visible` and has to
 * hide the sheet after either callback.
 */
import { Text } from 'react-native';
import { Button } from '@/app/ui/Button';
import { Sheet } from '@/app/ui/Sheet';
import { SheetContent } from '@/app/ui/SheetContent';
import { useTextStyles } from '@/app/ui/textStyles';
import { t } from '@/i18n/messages';

interface Props {
  visible: boolean;
  /** The job timer is switched on too, and also uses the location. */
  withAutoTimer: boolean;
  onAccept: () => void;
  /**
   * Also called when the sheet is closed without pressing either button, so leaving it counts as a
   * refusal and consent is only ever given by the accept button.
   */
  onDecline: () => void;
}

/** Says what the recorder does with the phone's location, before the phone asks for it. */
export function MileageRecorderDisclosure({ visible, withAutoTimer, onAccept, onDecline }: Props) {
  const texts = useTextStyles();
  return (
    <Sheet visible={visible} title={t('mileage.recorderTitle')} scrollsItself onClose={onDecline}>
      <SheetContent
        footer={
          <>
            <Button label={t('mileage.recorderAccept')} onPress={onAccept} />
            <Button variant="quiet" label={t('mileage.recorderDecline')} onPress={onDecline} />
          </>
        }
      >
        <Text style={texts.body}>{t('mileage.recorderBody')}</Text>
        {withAutoTimer ? (
          <>
            <Text role="heading" style={texts.label}>
              {t('settings.autoTimerDisclosureTitle')}
            </Text>
            <Text style={texts.body}>{t('settings.autoTimerDisclosureBody1')}</Text>
            <Text style={texts.body}>{t('settings.autoTimerDisclosureBody2')}</Text>
          </>
        ) : null}
      </SheetContent>
    </Sheet>
  );
}
