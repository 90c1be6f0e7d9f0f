import { DEMO_DOMAIN, DEMO_PASSWORD } from '../../local/demo/businesses.ts';
import { button, sheet } from './fingers.ts';
import type { Phone } from './phone.ts';

const logInButton = (phone: Phone) => phone.getByRole('button', { name: 'LOG IN', exact: true });

/** Nobody is signed in: the phone shows the sign-in form, or the way to it. */
export const untilSignedOut = (phone: Phone) => logInButton(phone).waitFor();

/** From a screen that has a way to the settings. */
export async function signOut(phone: Phone): Promise<void> {
  await button(phone, 'Settings').tap();
  await button(phone, 'Sign out').tap();
  await button(sheet(phone), 'Sign out').tap();
}

/** Signs in through the form, as a member of a demo business such as "owner" unless an address is given. */
export async function signIn(phone: Phone, login: string, password = DEMO_PASSWORD): Promise<void> {
  await untilSignedOut(phone);
  const email = phone.getByLabel('Email address');
  // A phone that nobody has signed in on yet asks first whether there is an account.
  if (!(await email.isVisible())) await logInButton(phone).tap();
  await email.fill(login.includes('@') ? login : `${login}@${DEMO_DOMAIN}`);
  await phone.getByLabel('Password', { exact: true }).fill(password);
  await logInButton(phone).tap();
}

/** Signs a member of the crew or the office in, as the owner's login details say. */
export async function signInToTeam(
  phone: Phone,
  businessEmail: string,
  name: string,
  password: string,
): Promise<void> {
  await untilSignedOut(phone);
  const login = phone.getByRole('link', { name: 'Log in here' });
  if (!(await login.isVisible())) await logInButton(phone).tap();
  await login.tap();
  await phone.getByLabel('Business email').fill(businessEmail);
  await phone.getByLabel('Your name').fill(name);
  await phone.getByLabel('Password', { exact: true }).fill(password);
  await phone.getByRole('button', { name: 'TEAM LOG IN' }).tap();
}
