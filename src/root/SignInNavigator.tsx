import { createNativeStackNavigator } from '@react-navigation/native-stack';
import { StyleSheet, View } from 'react-native';
import type { Routes } from '@/app/navigation/routes';
import { screenColumn } from '@/app/ui/column';
import { AuthScreen } from '@/auth/AuthScreen';
import { SignUpScreen } from '@/auth/SignUpScreen';
import { lightScreen } from './inLanguage';

const Stack = createNativeStackNavigator<Routes>();
const LightAuth = lightScreen(() => AuthScreen);
const LightSignUp = lightScreen(() => SignUpScreen);

/** The screens of who isn't signed in. */
export const SignInNavigator = () => (
  <Stack.Navigator
    screenOptions={{ headerShown: false }}
    screenLayout={({ children }) => <View style={styles.screen}>{children}</View>}
  >
    <Stack.Screen name="Auth" component={LightAuth} />
    <Stack.Screen name="SignUp" component={LightSignUp} />
  </Stack.Navigator>
);

const styles = StyleSheet.create({ screen: { flex: 1, ...screenColumn } });
