import { expect, test } from 'vitest';
import { push as en } from '../../../src/i18n/catalog/en/push.ts';
import { push as es } from '../../../src/i18n/catalog/es/push.ts';
import { TEXTS } from './texts.ts';

test("notices are worded as in the app's catalogues", () => {
  expect(TEXTS).toEqual({ en, es });
});
