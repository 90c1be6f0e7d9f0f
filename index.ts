import '@/i18n/intlParts'; // first: it repairs what all other code may use
import { registerRootComponent } from 'expo';
import { App } from '@/root/App';

registerRootComponent(App);
