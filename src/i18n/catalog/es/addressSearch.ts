import type { addressSearch as english } from '../en/addressSearch';
import type { Translation } from '../translation';

export const addressSearch: Translation<typeof english> = {
  detailsFailed: 'No se pudieron cargar los datos del lugar.',
  googleUnavailable: 'No se pudo conectar con Google',
  limit: 'Llegaste al límite diario',
  limitBody:
    'El buscador de direcciones permite cierto número de búsquedas al día, y ya las usaste todas. Mañana vuelve a funcionar.',
  missingKey: 'A esta versión de la app le falta la clave de la API de Google Places.',
  nearbyFirstHint: 'Primero lo más cercano — para otro lugar, escribe la dirección completa',
  noMatches: 'Sin coincidencias',
  noMatchesBody: 'Prueba una búsqueda más corta o usa la dirección que escribiste.',
  noMatchesShorter: 'Prueba una búsqueda más corta.',
  placeholder: 'Escribe la dirección...',
  poweredByGoogle: 'Powered by Google',
  rejected: 'Búsqueda no disponible',
  rejectedBody:
    'El servicio de direcciones de Google rechazó la búsqueda. Vuelve a intentarlo en un momento, o escribe la dirección a mano.',
  title: 'Buscar dirección',
  unavailable: 'La búsqueda de direcciones no está disponible',
  useTyped: 'Usar lo que escribí',
};
