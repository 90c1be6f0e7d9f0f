import { expect, test } from 'vitest';
import { es } from '../src/i18n/catalog/es.ts';
import { freshDemo } from './support/demo.ts';
import { button, enter, sees, sheet } from './support/fingers.ts';
import { josBusiness } from './support/josBusiness.ts';
import type { Phone } from './support/phone.ts';
import { openSetting } from './support/settings.ts';

const demo = freshDemo();

interface Texts {
  readonly [name: string]: string | Texts;
}

const textsIn = (texts: Texts): string[] =>
  Object.values(texts).flatMap((text) => (typeof text === 'string' ? text.split('\n') : textsIn(text)));

const hasWords = (text: string) => /\p{L}{2}/u.test(text);

const SPANISH = textsIn(es)
  .map((text) => text.split(/\{\w+\}/).map((part) => RegExp.escape(part)))
  .filter((parts) => parts.some(hasWords))
  .map((parts) => new RegExp(`^${parts.join('.+')}$`, 'iu'));

/** Whether the catalogue has the text, or each of those that it was put together from. */
const isSpanish = (text: string): boolean =>
  !hasWords(text) ||
  SPANISH.some((pattern) => pattern.test(text)) ||
  [/(?<=\.) /, '. ', ' · ', ', '].some((mark) => {
    const parts = text.split(mark);
    return parts.length > 1 && parts.every(isSpanish);
  });

/** What the screen says in other words than Spanish ones, also to who can't see it. */
async function otherWords(phone: Phone): Promise<string[]> {
  const texts = await phone.evaluate(() => {
    const named = [...document.querySelectorAll('[aria-label], [placeholder]')].filter((element) =>
      element.checkVisibility(),
    );
    const names = named.flatMap((element) => [element.ariaLabel, element.getAttribute('placeholder')]);
    return [...document.body.innerText.split('\n'), ...names];
  });
  return [...new Set(texts.map((text) => text?.trim() ?? ''))].filter((text) => !isSpanish(text));
}

test('an owner who reads Spanish finds no English in the settings and in the help', async () => {
  const jo = await josBusiness(demo);
  const phone = await jo.phoneOf('Jo');
  await openSetting(phone, 'Language');
  await phone.getByRole('radio', { name: 'Español' }).tap();
  await button(phone, 'Atrás').tap();
  await button(phone, 'Horario y días. Inicio 07:30 · 8 h/día').waitFor();
  expect(await otherWords(phone)).toEqual(['Jo’s Mowing', '1 Park Rd, Enmore', jo.tzid]);

  await button(phone, /^Pagos/).tap();
  const online = phone.getByRole('switch', { name: 'Aceptar pagos en línea' });
  await online.waitFor();
  expect(await otherWords(phone)).toEqual([]);
  await online.tap();
  await sees(phone, /^Agrega abajo este dato/);
  expect(await otherWords(phone)).toEqual([]);
  await enter(phone.getByRole('textbox', { name: 'BSB' }), '062-000');
  await enter(phone.getByRole('textbox', { name: 'N.º de cuenta' }), '12345678');
  await phone.getByRole('switch', { name: 'Mostrar en facturas' }).tap();
  await button(phone, 'Atrás').tap();
  await button(phone, /^Pagos/).tap();
  await online.tap();
  await button(sheet(phone), 'Desactivar').waitFor();
  expect(await otherWords(phone)).toEqual([]);
  await button(sheet(phone), 'Desactivar').tap();
  await sees(phone, /^Pagos en línea desactivados/);
  expect(await otherWords(phone)).toEqual([]);

  await button(phone, 'Ayuda').tap();
  await button(sheet(phone), 'Hablar con el agente').waitFor();
  expect(await otherWords(phone)).toEqual([]);
  await button(sheet(phone), 'Hablar con el agente').tap();
  const question = 'No entiendo';
  await enter(phone.getByLabel('Ask anything...'), question);
  await button(sheet(phone), 'Enviar').tap();
  await button(sheet(phone), 'Hablar con una persona').nth(1).waitFor();
  const answer = 'Lo siento, esa respuesta no la sé.';
  expect(await otherWords(phone)).toEqual([question, answer, 'Ask anything...']);
  await button(sheet(phone), 'Hablar con una persona').last().tap();
  await phone.setOnline(false);
  await enter(phone.getByLabel('¿En qué te ayudamos?'), question);
  await button(sheet(phone), 'Enviar').tap();
  await sees(phone, 'No se pudo enviar. Toca para reintentar.');
  expect(await otherWords(phone)).toEqual([question]);
});
