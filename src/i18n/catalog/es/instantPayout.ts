import type { instantPayout as english } from '../en/instantPayout';
import type { Translation } from '../translation';

export const instantPayout: Translation<typeof english> = {
  available: '{amount} disponibles ahora',
  button: 'Retirar ahora',
  changed: 'El monto disponible cambió. Revísalo y vuelve a intentarlo.',
  confirmBody:
    'El dinero va a {to}. Stripe cobra cerca de {fee} por los retiros al instante. Tavrel no agrega comisión.',
  confirmButton: 'Retirar',
  confirmTitle: '¿Retirar {amount} ahora?',
  failed: 'Stripe no hizo el retiro. Vuelve a intentarlo.',
  inProgress: 'Ya hay un retiro al instante en camino. Espera a que llegue antes de empezar otro.',
  line: 'Retiro al instante a {to}. Stripe cobra cerca de {fee}. Suele llegar en 30 minutos.',
  noLockBody:
    'Este teléfono no tiene bloqueo de pantalla, así que Tavrel no puede comprobar que eres tú. ¿Retirar a {to} de todos modos?',
  ownerOnly: 'Solo el dueño del negocio puede retirar dinero.',
  paid: '{amount} van en camino a {to}.',
  paidBy: '{amount} van en camino a {to}. Llegada prevista: {when}.',
  payoutFailed: 'Ese retiro no se completó. Stripe devolvió el dinero a tu saldo.',
  platformPaused:
    'Stripe pausó los retiros al instante por Tavrel para una revisión de seguridad. No se retiró nada. Vuelve a intentarlo más tarde.',
  refusedBalance: 'Ahora no hay suficiente disponible para un retiro al instante.',
  refusedDisabled: 'Stripe aún no activó los retiros al instante en tu cuenta.',
  refusedLimit: 'Llegaste al límite de retiros al instante de Stripe por hoy.',
  refusedPaused: 'Stripe pausó los retiros de tu cuenta. Revisa en Stripe qué hace falta.',
  refusedTooSmall: 'Ese monto es menor que el mínimo de Stripe para un retiro al instante.',
  refusedUnsupported:
    'Stripe no ofrece retiros al instante a este banco o tarjeta. Agrega una tarjeta de débito en los ajustes de retiros de Stripe.',
  settling: 'Aún estamos confirmando tu último retiro con Stripe. Vuelve a intentarlo en unos minutos.',
  tooSlow: 'Stripe tardó en responder, así que no se retiró nada. Vuelve a intentarlo.',
  unconfirmed: 'No pudimos confirmar el retiro. Revisa tus retiros en Stripe antes de volver a intentarlo.',
};
