import { useEffect, useState } from 'react';
import { Pressable, StyleSheet, Text, View } from 'react-native';
import type { ScreenProps } from '@/app/navigation/routes';
import { Button } from '@/app/ui/Button';
import { boldText, Radius, Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { t, type TextKey } from '@/i18n/messages';
import { CrewForm } from './CrewForm';
import { takePlannedSignUp } from './plannedSignUp';
import { OwnerForm } from './OwnerForm';
import { readKeptEmails } from './keptEmails';
import { AuthPage } from './ui/AuthPage';
import { Intro } from './ui/Intro';
import { TextLink } from './ui/TextLink';
import { useRunningActions } from './ui/useRunningActions';
import { useForm } from './ui/useForm';

type Mode = 'admin' | 'crew';

/** Owners sign in with their own e-mail address. Their team signs in with the business's address and a name. */
export function AuthScreen({ navigation, route }: ScreenProps<'Auth'>) {
  const { params } = route;
  const [mode, setMode] = useState<Mode>('admin');
  const [stage, setStage] = useState<'choose' | 'login'>('choose');
  /** Whether the phone remembers an address. */
  const [isKnownPhone, setIsKnownPhone] = useState<boolean>();
  const owner = useForm({ email: '', password: '' });
  const crew = useForm({ businessEmail: '', name: '', password: '' });
  const actions = useRunningActions();

  const { setFields: fillOwner } = owner;
  const { setFields: fillCrew } = crew;
  useEffect(() => {
    void readKeptEmails().then((saved) => {
      fillOwner((typed) => ({ ...typed, email: typed.email || saved.owner }));
      fillCrew((typed) => ({ ...typed, businessEmail: typed.businessEmail || saved.business }));
      setIsKnownPhone(!!(saved.owner || saved.business));
    });
  }, [fillOwner, fillCrew]);

  useEffect(() => {
    const owner = takePlannedSignUp();
    if (owner) navigation.navigate('SignUp', owner);
  }, [navigation]);

  // Another screen may pass an address, also while this one is open.
  const [followed, setFollowed] = useState<object>();
  if (params?.email && params !== followed) {
    setFollowed(params);
    setMode('admin');
    setStage('login');
    owner.type({ email: params.email, password: '' });
  }

  function choose(next: Mode): void {
    setMode(next);
    owner.setFailure(null);
    crew.setFailure(null);
  }
  const signUp = () => navigation.navigate('SignUp');

  if (isKnownPhone === undefined && !params?.email) return <AuthPage />;
  if (isKnownPhone === false && stage === 'choose') {
    return (
      <AuthPage title={t('auth.appName')}>
        <Intro text={t('auth.freshTagline')} />
        <Button label={t('auth.createAccountCta')} onPress={signUp} />
        <Button
          variant="quiet"
          label={t('auth.logIn')}
          onPress={() => {
            setStage('login');
            choose('admin');
          }}
        />
      </AuthPage>
    );
  }

  const isFresh = isKnownPhone === false;
  return (
    <AuthPage title={t(isFresh ? 'auth.logInTitle' : 'auth.welcomeBack')}>
      {isFresh ? null : <ModeTabs mode={mode} onChoose={choose} />}
      {mode === 'admin' ? (
        <>
          <OwnerForm form={owner} actions={actions} />
          <TextLink
            lead={t(isFresh ? 'auth.teamMemberLogin' : 'auth.onSomeonesTeam')}
            label={t('auth.logInHere')}
            onPress={() => choose('crew')}
          />
          <TextLink lead={t('auth.noAccount')} label={t('auth.joinHere')} onPress={signUp} />
        </>
      ) : (
        <>
          <CrewForm form={crew} actions={actions} />
          {isFresh ? <TextLink label={t('auth.backToEmailLogin')} onPress={() => choose('admin')} /> : null}
        </>
      )}
    </AuthPage>
  );
}

const TABS: { mode: Mode; label: TextKey }[] = [
  { mode: 'admin', label: 'auth.soloAdmin' },
  { mode: 'crew', label: 'auth.team' },
];

function ModeTabs({ mode, onChoose }: { mode: Mode; onChoose: (mode: Mode) => void }) {
  const styles = useThemedStyles(makeStyles);
  return (
    <View role="tablist" style={styles.tabs}>
      {TABS.map((tab) => {
        const isCurrent = tab.mode === mode;
        return (
          <Pressable
            key={tab.mode}
            role="tab"
            aria-selected={isCurrent}
            onPress={() => onChoose(tab.mode)}
            style={[styles.tab, isCurrent && styles.current]}
          >
            <Text style={[styles.label, isCurrent && styles.currentLabel]}>{t(tab.label)}</Text>
          </Pressable>
        );
      })}
    </View>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    tabs: {
      flexDirection: 'row',
      padding: Spacing.xs,
      borderRadius: Radius.md,
      backgroundColor: colors.bgSecondary,
    },
    tab: {
      flex: 1,
      minHeight: 44,
      alignItems: 'center',
      justifyContent: 'center',
      borderRadius: Radius.sm,
    },
    current: { backgroundColor: colors.bgCard },
    label: { ...boldText(16), color: colors.textSecondary },
    currentLabel: { color: colors.textPrimary },
  });
