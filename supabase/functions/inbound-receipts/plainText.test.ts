import { expect, test } from 'vitest';
import { plainText } from './plainText.ts';

test('an HTML mail reads as on the screen', () => {
  const html = `<!DOCTYPE html><html><head><title>Order</title><style>p { color: red }</style></head>
    <body><p>Thanks,&nbsp;Sam &amp; Co!<br/>2 &lt; 3 &#8364;&#x35; at Caf&eacute; Verde&reg;</p><script>alert("1")</script>
    <table><tr><td><b>Blade</b> set</td><td>$88.00</td></tr></table><!-- end --></body></html>`;
  expect(plainText(html)).toBe('Thanks, Sam & Co!\n2 < 3 €5 at Café Verde®\nBlade set\t$88.00');
});

test('what is escaped twice stays text, and broken markup loses nothing that can be read', () => {
  expect(plainText('&amp;lt;script&gt; 5 < 6 <b>bold &#9999999; &bogus;')).toContain(
    '&lt;script> 5 < 6 bold',
  );
  expect(plainText('<html><head><title>Order</title><body><p>Total $12.00</p>')).toBe('Total $12.00');
});
