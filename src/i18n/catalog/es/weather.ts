import type { weather as english } from '../en/weather';
import type { Translation } from '../translation';

export const weather: Translation<typeof english> = {
  attribution: 'Datos del clima de Open-Meteo.com',
  block: {
    afternoon: 'Tarde',
    midday: 'Mediodía',
    morning: 'Mañana',
  },
  chipA11y: 'Clima: {condition}, {temp}. Toca para ver el día en detalle.',
  feelsLike: 'Sensación',
  highLow: 'Máx. {high} · Mín. {low}',
  humidity: 'Humedad',
  kind: {
    clear: 'Despejado',
    cloudy: 'Nublado',
    drizzle: 'Llovizna',
    fog: 'Niebla',
    partlyCloudy: 'Parcialmente nublado',
    rain: 'Lluvia',
    showers: 'Chubascos',
    snow: 'Nieve',
    storm: 'Tormenta',
  },
  rainChance: 'Probabilidad de lluvia',
  rainHint: '{pct} de probabilidad de lluvia. Mueve los trabajos pendientes y avisa a los clientes.',
  rainShort: '{pct} lluvia',
  sun: 'Amanecer – atardecer',
  uv: 'Índice UV',
  wind: 'Viento',
};
