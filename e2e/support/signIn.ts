import { DEMO_DOMAIN, DEMO_PASSWORD } from '../../local/demo/businesses.ts';
import type { Phone } from './phone.ts';

const logInButton = (phone: Phone) => phone.getByRole('button', { name: 'LOG IN', exact: true });

/** Nobody is signed in: the phone shows the sign-in form, or the way to it. */
export const signedOut = (phone: Phone) => logInButton(phone).waitFor();

/** Signs in through the form, as a member of a demo business such as "owner" unless an address is given. */
export async function signIn(phone: Phone, login: string, password = DEMO_PASSWORD): Promise<void> {
  await signedOut(phone);
  const email = phone.getByLabel('Email address');
  // A phone that nobody has signed in on yet asks first whether there is an account.
  if (!(await email.isVisible())) await logInButton(phone).tap();
  await email.fill(login.includes('@') ? login : `${login}@${DEMO_DOMAIN}`);
  await phone.getByLabel('Password', { exact: true }).fill(password);
  await logInButton(phone).tap();
}
