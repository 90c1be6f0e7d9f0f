import { useContext, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { SafeAreaInsetsContext } from 'react-native-safe-area-context';
import { Icon } from '@/app/ui/Icon';
import { KeyboardSafeScrollView } from '@/app/ui/KeyboardSafeScrollView';
import { Spacing, type ThemePalette, useTheme, useThemedStyles } from '@/app/ui/theme';
import { forgetOpenedPage } from '@/app/navigation/pageAddress';
import { signOutByHand } from '@/auth/signOut';
import { humanizeDbError } from '@/core/dbErrors';
import { withSecondTry } from '@/core/net';
import { t } from '@/i18n/messages';
import { ModalLayer } from '@/platform/layers';
import { ConfirmDeletionStep, DELETION_WORD } from '@/settings/deletion/ConfirmDeletionStep';
import { deleteOwnAccount } from '@/settings/deletion/deletionData';
import { DeleteReasonStep, type DeletionAnswer } from '@/settings/deletion/DeleteReasonStep';
import { SettingRow } from '@/app/ui/SettingRow';

/** Lets the member delete their own sign-in. What they have done for the business stays. */
export function DeleteSignInRow() {
  const styles = useThemedStyles(makeStyles);
  const insets = useContext(SafeAreaInsetsContext);
  const [opening, setOpening] = useState({ isOpen: false, count: 0 });
  const [isDeleting, setIsDeleting] = useState(false);
  const title = t('settings.deleteAccount');
  const close = () => setOpening((before) => ({ ...before, isOpen: false }));
  return (
    <>
      <SettingRow
        destructive
        icon="trash-outline"
        title={title}
        chevron={false}
        onPress={() => setOpening(({ count }) => ({ isOpen: true, count: count + 1 }))}
      />
      <ModalLayer
        visible={opening.isOpen}
        animationType="slide"
        aria-label={title}
        onRequestClose={() => (isDeleting ? undefined : close())}
      >
        <View style={[styles.page, { paddingTop: insets?.top }]}>
          <KeyboardSafeScrollView
            contentContainerStyle={[styles.body, { paddingBottom: Spacing.lg + (insets?.bottom ?? 0) }]}
          >
            <Steps
              key={opening.count}
              isDeleting={isDeleting}
              setIsDeleting={setIsDeleting}
              onClose={close}
            />
          </KeyboardSafeScrollView>
        </View>
      </ModalLayer>
    </>
  );
}

interface StepsProps {
  isDeleting: boolean;
  setIsDeleting: (isDeleting: boolean) => void;
  onClose: () => void;
}

function Steps({ isDeleting, setIsDeleting, onClose }: StepsProps) {
  const [answer, setAnswer] = useState<DeletionAnswer>({ reason: null, details: '' });
  const [isConfirming, setIsConfirming] = useState(false);
  const { danger } = useTheme();
  const styles = useThemedStyles(makeStyles);

  if (!isConfirming) {
    return (
      <DeleteReasonStep
        answer={answer}
        onChange={setAnswer}
        onContinue={() => setIsConfirming(true)}
        onCancel={onClose}
      />
    );
  }

  async function remove(): Promise<string | undefined> {
    setIsDeleting(true);
    try {
      await withSecondTry(() => deleteOwnAccount(answer));
      forgetOpenedPage();
      // `isDeleting` stays set until the sign-in screen appears.
      await signOutByHand('operator_delete_account');
    } catch (error) {
      setIsDeleting(false);
      return humanizeDbError(error, t('settings.deleteAccountFailed'));
    }
  }

  return (
    <>
      <View style={styles.sign}>
        <Icon name="warning-outline" size={48} color={danger} />
      </View>
      <ConfirmDeletionStep
        title={t('settings.crewDeleteAccountTitle')}
        sentences={[
          t('settings.crewDeleteAccountBody'),
          t('settings.crewTypeDeleteConfirm', { word: DELETION_WORD }),
        ]}
        buttonLabel={t('settings.crewDeleteMyAccountBtn')}
        isDeleting={isDeleting}
        remove={remove}
        onCancel={onClose}
      />
    </>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    page: { flex: 1, backgroundColor: colors.bgCard },
    body: { gap: Spacing.md, padding: Spacing.md },
    sign: { alignItems: 'center', paddingTop: Spacing.lg },
  });
