import type { onboarding as english } from '../en/onboarding';
import type { Translation } from '../translation';

export const onboarding: Translation<typeof english> = {
  accountNumber: 'N.º de cuenta',
  addService: 'Agregar servicio',
  bankName: 'Nombre del banco',
  businessName: 'Nombre del negocio',
  businessNameRequiredBody: 'Necesitamos un nombre para tus facturas y mensajes a clientes.',
  countryChanged: 'Cambió el país guardado de tu negocio. Revisa el país elegido antes de continuar.',
  countryHint: 'Donde trabaja tu negocio. De esto dependen tu moneda y tus impuestos.',
  countryLabel: 'País del negocio',
  countryLoadError:
    'No pudimos cargar el país guardado de tu negocio. Vuelve a intentarlo antes de continuar.',
  countryLoading: 'Cargando el país guardado del negocio',
  countryRetry: 'Reintentar cargar el país',
  defaultRate: ' normal: {rate}%',
  durationLabel: '¿Cuánto tarda? (min)',
  highVolume: 'Mucho volumen (20+ trabajos/día)',
  hours: 'h',
  newService: 'Nuevo servicio',
  payIdPlaceholder: 'Correo, teléfono o ABN',
  phone: 'Teléfono',
  routingBranch: 'Ruta / Sucursal',
  routingNumber: 'N.º de ruta',
  sortCode: 'Sort Code',
  taxIdPlaceholder: 'Tu {label} — sale en las facturas',
  taxRate: 'Tasa de {tax} (%)',
  welcomeTavrel: 'Te damos la bienvenida a Tavrel',
};
