export interface ChatRoom {
  readonly label: string;
  /** A flag or a symbol. */
  readonly sign: string;
  /** Empty if the casino's id of the room isn't known. Nobody can post there. */
  readonly id: string;
}

/** In the order in which the player sees them. */
export const CHAT_ROOMS: readonly ChatRoom[] = Object.freeze(
  (
    [
      ['English', '🇬🇧', 'f0326994-ee9e-411c-8439-b4997c187b95'],
      ['Sports', '⚽', '5cba7c13-b384-4c52-ad59-f169b23c62f8'],
      ['Challenges', '🏆', '5d43c7fb-e444-4b0d-aa5e-1e78becd86eb'],
      ['Germany', '🇩🇪', '94e807f3-a2fc-4caf-b0ff-ccc613f71879'],
      ['French', '🇫🇷', '5a6e5063-0154-47eb-9064-f69547213fe5'],
      ['Turkey', '🇹🇷', '6ceca59c-394a-40e1-a133-0c2999d687bc'],
      ['India', '🇮🇳', '38530077-e0f1-4cf7-8a92-08e9b3c7b63a'],
      ['Filipino', '🇵🇭', '688cf7f9-00d9-4e26-aa4f-bd7cc47e3ae4'],
      ['Japan', '🇯🇵', 'c65b4f32-0001-4e1d-9cd6-e4b3538b43ae'],
      ['Poland', '🇵🇱', '81458dff-a653-4e9d-88c8-91b77f99e45b'],
      ['Brazil', '🇧🇷', '366c04f5-bdea-4415-8e2e-2d6952bf409d'],
      ['Spanish', '🇪🇸', '76609291-6ff5-4d0c-9ed6-0fde1d27de33'],
      ['Arab', '🇦🇪', ''],
      ['Vietnam', '🇻🇳', ''],
      ['Finland', '🇫🇮', '36f221a6-ba29-4d7c-9fc8-5c8dbe5d0127'],
      ['Indonesian', '🇮🇩', 'e824dc29-68ea-41a4-b69e-60fe31226e43'],
      ['Korean', '🇰🇷', '18f9a83c-0cfb-4c72-8600-23fbe0180e45'],
      ['Pakistan', '🇵🇰', ''],
      ['Russia', '🇷🇺', ''],
      ['Portuguese', '🇵🇹', 'd58c1cf8-9b8e-4231-bcd7-a6c674f8e6a7'],
      ['Nigeria', '🇳🇬', 'f28dcd36-8325-49fa-aa23-a75045b13efa'],
      ['Thailand', '🇹🇭', '2a1c406f-d3af-4f4c-9d24-b57a592bfa78'],
      ['China', '🇨🇳', '96deb88b-ced9-4b78-b4da-8a65324c2aff'],
    ] as const
  ).map(([label, sign, id]) => Object.freeze({ label, sign, id })),
);

export const DEFAULT_ROOM = CHAT_ROOMS.find(({ label }) => label === 'Challenges') ?? CHAT_ROOMS[0];
