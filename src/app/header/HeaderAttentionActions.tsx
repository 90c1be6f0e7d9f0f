interface Props {
  /** Drawn light in the dark theme too. */
  lightSurface?: boolean;
}

export const HeaderAttentionActions = (_props: Props) => null;
