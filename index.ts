import '@/i18n/intlParts'; // first: it repairs `Intl`, which all other code may use
import '@/platform/linkKeys';
import '@/platform/webCrypto';
import 'expo'; // sets up what `import()` needs
import '@/root/entry';
