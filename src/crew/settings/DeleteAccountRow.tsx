import { useContext, useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { SafeAreaInsetsContext } from 'react-native-safe-area-context';
import { Button } from '@/app/ui/Button';
import { Field } from '@/app/ui/Field';
import { Icon } from '@/app/ui/Icon';
import { InlineError } from '@/app/ui/InlineError';
import { KeyboardSafeScrollView } from '@/app/ui/KeyboardSafeScrollView';
import { textStyles } from '@/app/ui/textStyles';
import { Spacing, type ThemePalette, useTheme, useThemedStyles } from '@/app/ui/theme';
import { signOutByHand } from '@/auth/signOut';
import { humanizeDbError } from '@/core/dbErrors';
import { t } from '@/i18n/messages';
import { ModalLayer } from '@/platform/layers';
import { DeleteReasonStep, type DeletionAnswer } from '@/settings/deletion/DeleteReasonStep';
import { SettingRow } from '@/settings/ui/SettingRow';
import { deleteOwnAccount } from './memberData';

/** Typed to confirm, in every language. */
const WORD = 'DELETE';

/** Lets the member delete their own sign-in. What they have done for the business stays. */
export function DeleteAccountRow() {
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
  const [typed, setTyped] = useState('');
  const [failure, setFailure] = useState('');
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

  async function remove(): Promise<void> {
    setIsDeleting(true);
    setFailure('');
    try {
      await deleteOwnAccount(answer);
      // It stays busy until the sign-in takes the screen's place.
      await signOutByHand('operator_delete_account');
    } catch (error) {
      setFailure(humanizeDbError(error, t('settings.deleteAccountFailed')));
      setIsDeleting(false);
    }
  }

  return (
    <>
      <View style={styles.sign}>
        <Icon name="warning-outline" size={48} color={danger} />
      </View>
      <Text role="heading" style={styles.title}>
        {t('settings.crewDeleteAccountTitle')}
      </Text>
      <Text style={styles.text}>{t('settings.crewDeleteAccountBody')}</Text>
      <Text style={styles.text}>{t('settings.crewTypeDeleteConfirm', { word: WORD })}</Text>
      <Field
        label={WORD}
        autoCapitalize="characters"
        editable={!isDeleting}
        value={typed}
        onChangeText={(text) => {
          setTyped(text);
          setFailure('');
        }}
      />
      <InlineError variant="banner" message={failure} />
      <Button
        variant="danger"
        label={t('settings.crewDeleteMyAccountBtn')}
        disabled={typed !== WORD}
        busy={isDeleting}
        onPress={() => void remove()}
      />
      <Button variant="quiet" label={t('common.cancel')} disabled={isDeleting} onPress={onClose} />
    </>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    page: { flex: 1, backgroundColor: colors.bgCard },
    body: { gap: Spacing.md, padding: Spacing.md },
    sign: { alignItems: 'center', paddingTop: Spacing.lg },
    title: { ...textStyles(colors).heading, textAlign: 'center' },
    text: { ...textStyles(colors).body, textAlign: 'center' },
  });
