import type { yourPlan as english } from '../en/yourPlan';
import type { Translation } from '../translation';

export const yourPlan: Translation<typeof english> = {
  openFailed:
    'No pudimos abrir la página del plan en esta tienda. Tu cuenta no cambió. Revisa tu conexión y vuelve a intentarlo.',
  textsWebsite: 'Administrar créditos de SMS extra',
  textsWebsiteNote:
    'Abre el sitio web de Tavrel en tu navegador. Inicia sesión para ver el paquete disponible antes de comprar.',
};
