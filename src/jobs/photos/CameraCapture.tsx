import { useContext, useEffect, useState } from 'react';
import { Pressable, StyleSheet, Text, View } from 'react-native';
import { SafeAreaInsetsContext } from 'react-native-safe-area-context';
import { Button } from '@/app/ui/Button';
import { Icon } from '@/app/ui/Icon';
import { boldText, Spacing, useThemedStyles, type ThemePalette } from '@/app/ui/theme';
import { t } from '@/i18n/messages';
import { onAppStateChange } from '@/platform/appState';
import { cameraPermission, CameraView } from '@/platform/camera';
import { links } from '@/platform/links';
import type { Permission } from '@/platform/pictures/types';
import { ViewerButton } from './ui/ViewerButton';
import { useCamera } from './useCamera';

interface Props {
  /** The caller then closes the camera. */
  onCapture: (uri: string) => void;
  onClose: () => void;
  onPickGallery?: () => void;
}

/** The app's own camera. It fills its parent. */
export function CameraCapture(props: Props) {
  const [permission, setPermission] = useState<Permission>();

  // The user may have changed the permission in the phone's settings.
  useEffect(() => {
    const read = () => cameraPermission.read().then(setPermission, () => setPermission(MAY_ASK));
    void read();
    return onAppStateChange((state) => state === 'active' && void read());
  }, []);

  if (!permission) return null;
  if (permission.granted) return <Camera {...props} />;
  return (
    <NoPermission
      canAsk={permission.canAskAgain}
      onAsk={async () => setPermission(await cameraPermission.ask())}
      onClose={props.onClose}
    />
  );
}

const MAY_ASK: Permission = { granted: false, canAskAgain: true };

function Camera({ onCapture, onClose, onPickGallery }: Props) {
  const insets = useContext(SafeAreaInsetsContext);
  const { viewKey, props, isReady, isBusy, takePicture, flip } = useCamera(onCapture);
  const canShoot = isReady && !isBusy;
  return (
    <View style={styles.screen}>
      <CameraView key={viewKey} {...props} style={StyleSheet.absoluteFill} />
      <View style={[styles.row, { top: (insets?.top ?? 0) + Spacing.sm }]}>
        <ViewerButton icon="close" label={t('common.close')} onPress={onClose} />
        <ViewerButton icon="camera-reverse" label={t('alerts.switchCamera')} onPress={flip} />
      </View>
      <View style={[styles.row, { bottom: (insets?.bottom ?? 0) + Spacing.lg }]}>
        <View style={styles.side}>
          {onPickGallery ? (
            <ViewerButton
              icon="images"
              label={t('jobCard.gallery')}
              disabled={isBusy}
              onPress={onPickGallery}
            />
          ) : null}
        </View>
        <Pressable
          role="button"
          aria-label={t('jobCard.camera')}
          aria-busy={isBusy}
          disabled={!canShoot}
          onPress={() => void takePicture()}
          style={({ pressed }) => [styles.shutter, (pressed || !canShoot) && styles.dimmed]}
        >
          <View style={styles.shutterDisc} />
        </Pressable>
        <View style={styles.side} />
      </View>
    </View>
  );
}

interface NoPermissionProps {
  canAsk: boolean;
  onAsk: () => void;
  onClose: () => void;
}

function NoPermission({ canAsk, onAsk, onClose }: NoPermissionProps) {
  const themed = useThemedStyles(makeStyles);
  return (
    <View style={themed.screen}>
      <View style={themed.icon}>
        <Icon name="camera-outline" size={56} color={themed.text.color} />
      </View>
      <Text style={themed.text}>{t('alerts.cameraAccessNeeded')}</Text>
      {canAsk ? (
        <Button label={t('alerts.grantPermission')} onPress={onAsk} />
      ) : (
        <Button label={t('settings.openSettings')} onPress={() => void links.openSettings()} />
      )}
      <Button variant="quiet" label={t('common.cancel')} onPress={onClose} />
    </View>
  );
}

const SHUTTER = 76;

const styles = StyleSheet.create({
  screen: { flex: 1, backgroundColor: '#000' },
  row: {
    position: 'absolute',
    right: Spacing.lg,
    left: Spacing.lg,
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'space-between',
  },
  side: { width: 48 },
  shutter: {
    width: SHUTTER,
    height: SHUTTER,
    padding: 4,
    borderWidth: 4,
    borderColor: '#fff',
    borderRadius: SHUTTER / 2,
  },
  shutterDisc: { flex: 1, borderRadius: SHUTTER / 2, backgroundColor: '#fff' },
  dimmed: { opacity: 0.4 },
});

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    screen: {
      flex: 1,
      justifyContent: 'center',
      gap: Spacing.md,
      padding: Spacing.xl,
      backgroundColor: colors.bgCanvas,
    },
    icon: { alignSelf: 'center' },
    text: { ...boldText(18), textAlign: 'center', color: colors.textPrimary },
  });
