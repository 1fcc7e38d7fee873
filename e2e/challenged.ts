import { type Playing, type PlayOptions, startPlaying } from '../practice/application.ts';
import { drive, type PageHandle } from '../practice/page-handle.ts';
import { until } from '../practice/until.ts';
import { next } from '../src/common/signal.ts';

/** The application with its list of challenges open, and what a player does there. */
export interface Challenged extends Playing {
  /** Lets the channel begin a challenge of one game. Returns the id of its message. */
  announce(game: string, rules: string): string;
  /** Clicks on something that opens a game window, and waits for the window. */
  openBy(selector: string): Promise<PageHandle>;
  /** Turns "Play challenges for me" on. */
  letPlay(): Promise<PageHandle>;
  /** Waits until this many windows are open, including the home window. */
  windowsAre(count: number): Promise<void>;
  /** Waits until the line below the switch contains this text. */
  doing(text: string): Promise<unknown>;
  /** Turns the switch off, closes the game windows, and ends all faults of the casino. */
  tidyUp(): Promise<void>;
}

export async function startChallenged(options: PlayOptions = {}): Promise<Challenged> {
  const play = await startPlaying({ challenges: 'stream', ...options });
  const { home, shell, simulator } = play;
  await play.signIn();
  await home.click('[aria-controls="challengesSection"]');
  // Without its styles, the section has another position, and a click would miss the switch.
  await home.waitFor(() => document.querySelector<HTMLLinkElement>('link[href="/challenges.css"]')?.sheet);

  const windowsAre = async (count: number) => {
    const isSo = () => shell.windows.length === count;
    await until(isSo, () => home.text('.challenges-doing'));
  };
  async function openBy(selector: string): Promise<PageHandle> {
    await home.click(selector);
    await windowsAre(2);
    return drive(shell.windows[1]!);
  }
  return {
    ...play,
    announce(game, rules) {
      simulator.channel.publish('Stake Vizirivar Challenge begins in 1 minute! Min bet $0.10', 1);
      return simulator.channel.publish(`Let the Vizirivar Challenge begin!\nGame 1: ${game}\n${rules}`);
    },
    openBy,
    letPlay: () => openBy('.challenges-auto-option input'),
    windowsAre,
    doing: (text) =>
      home.waitFor(
        (piece) => document.querySelector('.challenges-doing')?.textContent?.includes(piece),
        text,
      ),
    async tidyUp() {
      simulator.behave();
      simulator.channel.refuse(null);
      const isOn = await home.run(
        () => document.querySelector<HTMLInputElement>('.challenges-auto-option input')?.checked,
      );
      if (isOn) await home.click('.challenges-auto-option input');
      for (const window of shell.windows.slice(1)) {
        const closed = next(window.closed);
        window.close();
        await closed;
      }
    },
  };
}
