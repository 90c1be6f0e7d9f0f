import '../../index'; // first, as on a phone
import { fireEvent, render, screen } from '@testing-library/react-native';
import { signOutByHand } from '@/auth/signOut';
import { App } from '@/root/App';
import { DEMO_DOMAIN, DEMO_PASSWORD } from '../../local/demo/businesses.ts';
import { settle } from './native/network';
import './patience';

/** Presses the first button of that name, once there is one. */
export async function tap(name: string | RegExp): Promise<void> {
  const [button] = await screen.findAllByRole('button', { name });
  // Not awaited: a handler may be waiting for a dialog that the test has yet to answer.
  void fireEvent.press(button!);
  await settle();
}

/** Starts the app, with nobody signed in. */
export async function startApp(): Promise<void> {
  await render(<App />);
  await screen.findByRole('button', { name: 'LOG IN' });
}

/** Signs in through the form, as a member of the demo business such as "owner". */
export async function signIn(login: string): Promise<void> {
  // A phone that nobody has signed in on yet asks first whether there is an account.
  if (!screen.queryByLabelText('Email address')) await tap('LOG IN');
  await fireEvent.changeText(screen.getByLabelText('Email address'), `${login}@${DEMO_DOMAIN}`);
  await fireEvent.changeText(screen.getByLabelText('Password'), DEMO_PASSWORD);
  await tap('LOG IN');
}

export async function signOut(): Promise<void> {
  await signOutByHand('test');
  await settle();
}
