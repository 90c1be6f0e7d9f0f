import { expect, test } from 'vitest';
import { amountOf, invoiceTextAmount } from './amountAsked.ts';

test.each([
  ['the client pays the card fee', { total_amount: 110, net_amount: 100, fees_passed: true }, false, 110],
  ['nobody can pay by card', { total_amount: '110', net_amount: '100', fees_passed: true }, true, 100],
  ['the business pays the fee', { total_amount: 110, net_amount: 100, fees_passed: false }, true, 110],
  ['the net amount is not known', { total_amount: 110, net_amount: null, fees_passed: true }, true, 110],
  ['the net amount is out of reach', { total_amount: 110, net_amount: 120, fees_passed: true }, true, 110],
])('the amount in a text when %s', (_case, invoice, isOnlinePaymentsOff, expected) => {
  expect(invoiceTextAmount(invoice, isOnlinePaymentsOff)).toBe(expected);
});

test.each([
  ['sent', 100],
  ['processing', 100],
  ['paid', 110],
  ['refunded', 110],
])('the amount of an invoice with a card fee that is %s', (status, expected) => {
  expect(amountOf({ total_amount: 110, net_amount: 100, fees_passed: true, status })).toBe(expected);
});
