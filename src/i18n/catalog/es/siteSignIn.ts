import type { siteSignIn as english } from '../en/siteSignIn';
import type { Translation } from '../translation';

export const siteSignIn: Translation<typeof english> = {
  accountantHint: 'Escribe el correo al que te invitaron. Te enviaremos un enlace para entrar.',
  accountantTitle: 'La contabilidad de tus clientes',
  email: 'Correo electrónico',
  linkClosed: 'Este enlace ya se usó o ha caducado.',
  newLink: 'Pedir un enlace nuevo',
  notTaken: 'Revisa el correo. Si está bien, espera media hora antes de pedir otro enlace.',
  portalHint:
    'Escribe el correo al que llegan tus facturas. Te enviaremos un enlace para entrar: no hay contraseña.',
  portalTitle: 'Tus facturas y visitas',
  sendLink: 'Enviarme un enlace',
  sent: 'Si conocemos {email}, un enlace está en camino. Funciona una vez, durante media hora.',
  signIn: 'Entrar',
  signOut: 'Cerrar sesión',
};
