import { expect, test } from 'vitest';
import { freshDemo } from './support/demo.ts';
import { button, enter, sees, sheet } from './support/fingers.ts';
import { comingVisitsBusiness } from './support/comingVisitsBusiness.ts';
import { openSetting } from './support/settings.ts';
import { textsNotInSpanish } from './support/spanish.ts';

const demo = freshDemo();

test('an owner who reads Spanish finds no English in the settings and in the help', async () => {
  const jo = await comingVisitsBusiness(demo);
  const phone = await jo.phoneOf('Jo');
  await openSetting(phone, 'Language');
  await phone.getByRole('radio', { name: 'Español' }).tap();
  await button(phone, 'Atrás').tap();
  await button(phone, 'Horario y días. Inicio 07:30 · 8 h/día').waitFor();
  expect(await textsNotInSpanish(phone, ['Sample Labs'])).toEqual([
    'Jo’s Mowing',
    '1 Park Rd, Enmore',
    jo.tzid,
  ]);

  await button(phone, /^Pagos/).tap();
  const online = phone.getByRole('switch', { name: 'Aceptar pagos en línea' });
  await online.waitFor();
  expect(await textsNotInSpanish(phone)).toEqual([]);
  await online.tap();
  await sees(phone, /^Agrega abajo este dato/);
  expect(await textsNotInSpanish(phone)).toEqual([]);
  await enter(phone.getByRole('textbox', { name: 'BSB' }), '062-000');
  await enter(phone.getByRole('textbox', { name: 'N.º de cuenta' }), '12345678');
  await phone.getByRole('switch', { name: 'Mostrar en facturas' }).tap();
  await button(phone, 'Atrás').tap();
  await button(phone, /^Pagos/).tap();
  await online.tap();
  await button(sheet(phone), 'Desactivar').waitFor();
  expect(await textsNotInSpanish(phone)).toEqual([]);
  await button(sheet(phone), 'Desactivar').tap();
  await sees(phone, /^Pagos en línea desactivados/);
  expect(await textsNotInSpanish(phone)).toEqual([]);

  await button(phone, 'Ayuda').tap();
  await button(sheet(phone), 'Hablar con el asistente').waitFor();
  expect(await textsNotInSpanish(phone)).toEqual([]);
  await button(sheet(phone), 'Hablar con el asistente').tap();
  const question = 'No entiendo';
  await enter(phone.getByLabel('Ask anything...'), question);
  await button(sheet(phone), 'Enviar').tap();
  await button(sheet(phone), 'Hablar con una persona').nth(1).waitFor();
  const answer = 'Lo siento, esa respuesta no la sé.';
  expect(await textsNotInSpanish(phone)).toEqual([question, answer, 'Ask anything...']);
  await button(sheet(phone), 'Hablar con una persona').last().tap();
  await phone.setOnline(false);
  await enter(phone.getByLabel('¿En qué te ayudamos?'), question);
  await button(sheet(phone), 'Enviar').tap();
  await sees(phone, 'No se pudo enviar. Toca para reintentar.');
  expect(await textsNotInSpanish(phone)).toEqual([question]);
});
