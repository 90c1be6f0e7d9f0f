import type { yourPlan as english } from '../en/yourPlan';
import type { Translation } from '../translation';

export const yourPlan: Translation<typeof english> = {
  buyPack: 'Comprar por {price}',
  checking: 'Comprobando tu pago…',
  creditsLeft: { one: 'Queda {count} crédito', other: 'Quedan {count} créditos' },
  creditsTitle: 'Créditos de SMS',
  noPack:
    'Ahora no se venden créditos extra en tu región. Tus créditos mensuales se renuevan con el nuevo mes.',
  notHere:
    'Todavía no podemos enviar mensajes de texto a clientes en tu país, así que no hay nada que comprar.',
  notOpen:
    'Los mensajes de texto a tus clientes todavía no están disponibles para tu negocio, así que no hay nada que comprar.',
  openFailed:
    'No pudimos abrir la página del plan en esta tienda. Tu cuenta no cambió. Revisa tu conexión y vuelve a intentarlo.',
  ownerOnly: 'Solo el dueño del negocio puede comprar créditos de SMS.',
  packPaid: 'Gracias. Tus créditos ya llegaron.',
  packTerms: 'Son tuyos durante {days} días. Se usan cuando se acaban los créditos del mes.',
  packTitle: '{credits} créditos extra',
  packUnconfirmed:
    'Todavía no podemos confirmar el pago. Si se realizó, los créditos llegan solos: vuelve a mirar aquí antes de comprar más.',
  packUnpaid: 'No se compró nada ni se te cobró.',
  textsOff:
    'Los mensajes de texto a tus clientes están desactivados. Actívalos en los ajustes antes de comprar más créditos: cada mes se incluyen algunos.',
  textsWebsite: 'Administrar créditos de SMS extra',
  textsWebsiteNote:
    'Abre el sitio web de Tavrel en tu navegador. Inicia sesión para ver el paquete disponible antes de comprar.',
};
