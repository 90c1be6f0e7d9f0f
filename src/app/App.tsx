import { LeagueSpartan_700Bold } from '@expo-google-fonts/league-spartan/700Bold';
import { useEffect, useState } from 'react';
import { ActivityIndicator, FlatList, Pressable, StyleSheet, Text, TextInput, View } from 'react-native';
import { SafeAreaProvider, SafeAreaView } from 'react-native-safe-area-context';
import { initRegionalClient } from '@/core/backend/client';
import { getClient } from '@/core/backend/state';
import { loadFonts } from '@/platform/fonts';
import { hideSplash, holdSplash } from '@/platform/splash';

holdSplash();

/** Signs in and shows the business's clients. */
export function App() {
  const [isReady, setIsReady] = useState(false);
  const [userId, setUserId] = useState<string>();
  const [failure, setFailure] = useState('');

  useEffect(() => {
    const start = async () => {
      await loadFonts({ 'LeagueSpartan-Bold': LeagueSpartan_700Bold });
      await initRegionalClient();
      const { data, error } = await getClient().auth.getSession();
      if (error) throw error;
      setUserId(data.session?.user.id);
    };
    start()
      .catch((error: Error) => setFailure(error.message))
      .finally(() => {
        setIsReady(true);
        hideSplash();
      });
  }, []);

  async function signOut() {
    await getClient().auth.signOut({ scope: 'local' });
    setUserId(undefined);
  }

  return (
    <SafeAreaProvider>
      <SafeAreaView style={styles.screen}>
        {!isReady ? (
          <Loading />
        ) : userId ? (
          <Clients userId={userId} onSignOut={signOut} />
        ) : (
          <SignIn startFailure={failure} onSignedIn={setUserId} />
        )}
      </SafeAreaView>
    </SafeAreaProvider>
  );
}

function SignIn({ startFailure, onSignedIn }: { startFailure: string; onSignedIn: (id: string) => void }) {
  const [email, setEmail] = useState('');
  const [password, setPassword] = useState('');
  const [isBusy, setIsBusy] = useState(false);
  const [failure, setFailure] = useState(startFailure);

  async function signIn() {
    setIsBusy(true);
    setFailure('');
    try {
      const { data, error } = await getClient().auth.signInWithPassword({ email: email.trim(), password });
      if (error) throw error;
      onSignedIn(data.user.id);
    } catch (error) {
      setFailure((error as Error).message);
      setIsBusy(false);
    }
  }

  return (
    <View style={styles.form}>
      <Text role="heading" style={styles.title}>
        Tavrel
      </Text>
      <TextInput
        aria-label="Email"
        placeholder="Email"
        placeholderTextColor="#767676"
        autoComplete="email"
        autoCapitalize="none"
        inputMode="email"
        value={email}
        onChangeText={setEmail}
        style={styles.input}
      />
      <TextInput
        aria-label="Password"
        placeholder="Password"
        placeholderTextColor="#767676"
        autoComplete="current-password"
        secureTextEntry
        value={password}
        onChangeText={setPassword}
        onSubmitEditing={signIn}
        style={styles.input}
      />
      <Failure message={failure} />
      <Button label={isBusy ? 'Signing in…' : 'Sign in'} disabled={isBusy} onPress={signIn} />
    </View>
  );
}

function Clients({ userId, onSignOut }: { userId: string; onSignOut: () => Promise<void> }) {
  const [business, setBusiness] = useState<Business>();
  const [failure, setFailure] = useState('');
  const [attempt, setAttempt] = useState(1);

  useEffect(() => {
    fetchBusiness(userId).then(setBusiness, (error: Error) => setFailure(error.message));
  }, [userId, attempt]);

  function tryAgain() {
    setFailure('');
    setAttempt(attempt + 1);
  }

  if (!business) {
    if (!failure) return <Loading />;
    return (
      <View style={styles.form}>
        <Failure message={failure} />
        <Button label="Try again" onPress={tryAgain} />
      </View>
    );
  }
  return (
    <FlatList
      data={business.clients}
      keyExtractor={(client) => client.id}
      renderItem={({ item }) => (
        <View style={styles.row}>
          <Text style={styles.name}>{item.name}</Text>
          <Text style={styles.address}>{item.address_text}</Text>
        </View>
      )}
      ListHeaderComponent={
        <Text role="heading" style={styles.title}>
          {business.business_name}
        </Text>
      }
      ListEmptyComponent={<Text style={styles.address}>No clients to show</Text>}
      ListFooterComponent={<Button label="Sign out" onPress={onSignOut} />}
      contentContainerStyle={styles.list}
    />
  );
}

type Business = Awaited<ReturnType<typeof fetchBusiness>>;

async function fetchBusiness(userId: string) {
  const { data, error } = await getClient()
    .from('business_members')
    .select('business:profiles(business_name, clients(id, name, address_text))')
    .eq('user_id', userId)
    .eq('is_active', true)
    .eq('business.clients.archived', false)
    .order('name', { referencedTable: 'business.clients' })
    .limit(1)
    .single();
  if (error) throw error;
  return data.business;
}

const Loading = () => (
  <ActivityIndicator aria-label="Loading" size="large" color="#111" style={styles.form} />
);

const Failure = ({ message }: { message: string }) =>
  message ? (
    <Text role="alert" style={styles.failure}>
      {message}
    </Text>
  ) : null;

interface ButtonProps {
  label: string;
  disabled?: boolean;
  onPress: () => void | Promise<void>;
}

const Button = ({ label, disabled, onPress }: ButtonProps) => (
  <Pressable role="button" disabled={disabled} onPress={onPress} style={styles.button}>
    <Text style={styles.buttonText}>{label}</Text>
  </Pressable>
);

const styles = StyleSheet.create({
  screen: { flex: 1, backgroundColor: '#fff' },
  form: { flex: 1, justifyContent: 'center', gap: 12, padding: 24 },
  list: { padding: 24, gap: 12 },
  title: { fontFamily: 'LeagueSpartan-Bold', fontSize: 32, color: '#111' },
  input: {
    minHeight: 48,
    paddingHorizontal: 14,
    borderWidth: 1,
    borderColor: '#bbb',
    borderRadius: 10,
    fontSize: 16,
  },
  button: {
    minHeight: 48,
    justifyContent: 'center',
    alignItems: 'center',
    borderRadius: 24,
    backgroundColor: '#111',
  },
  buttonText: { fontSize: 16, fontWeight: '600', color: '#fff' },
  row: { paddingBottom: 12, borderBottomWidth: 1, borderColor: '#e5e5e5' },
  name: { fontSize: 17, fontWeight: '600', color: '#111' },
  address: { fontSize: 14, color: '#555' },
  failure: { fontSize: 14, color: '#b00020' },
});
