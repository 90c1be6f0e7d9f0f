export const siteSignIn = {
  accountantHint: "Enter the email address to which you were invited. We'll email you a link to sign in.",
  accountantTitle: "Your clients' books",
  email: 'Email address',
  linkClosed: 'This link has been used or has expired.',
  newLink: 'Get a new link',
  notTaken: 'Check the email address. If it is right, wait half an hour before you ask for another link.',
  portalHint:
    "Enter the email address to which your invoices go. We'll email you a link to sign in: there is no password.",
  portalTitle: 'Your invoices and visits',
  sendLink: 'Email me a link',
  sent: 'If we know {email}, a link is on its way. It works once, for half an hour.',
  signIn: 'Sign in',
  signOut: 'Sign out',
};
