/*
 * Runs the controls around a simulated phone whose app loads in a frame. Buttons and switches call
 * the phone or its engine, and the phone in turn calls show(), which copies its state back into
 * the controls. The clock and the progress bar are polled by tick() instead. Faults lie in the
 * session storage and the chosen build in the local storage, so both outlast the app's page.
 * Changing a plugin, the build or the player screen ends in start(), which resets the phone and
 * loads the boot page again.
 */
import { neededElement as element } from '../../../src/kernel/element';
import { standIn } from '../addresses';
import { SHELL_KEY } from '../builds';
import { Faults } from '../faults';
import { Phone } from '../phone';
import { PLUGIN_NAMES, type Shell } from '../shell';

const START_PAGE = '/lumora/boot.html';
/** The server leaves this browser's app without answers while the cookie stands. */
const OFFLINE_COOKIE = 'lumora-phone-offline';
const API = 'api/*';
const CASE_HEIGHT = 912;
const MARGIN = 32;

const phone = new Phone(window);
// The script in the frame looks for this on its parent before it installs a shell, so it must be
// set before start() loads a page.
window.__phone = phone;

const frame = element<HTMLIFrameElement>('page');
/**
 * Read on each call, since every page loaded into the frame brings its own shell; undefined while
 * there is none.
 */
const shell = (): Shell | undefined => (frame.contentWindow as Window | null)?.__shell;
Object.assign(window, {
  phone: {
    get shell() {
      return shell();
    },
  },
});

function onClick(id: string, run: () => unknown): void {
  element(id).addEventListener('click', run);
}

function bindSwitch(id: string, turn: (on: boolean) => void): void {
  const input = element<HTMLInputElement>(id);
  input.addEventListener('change', () => turn(input.checked));
}

// The phone itself

function fitWindow(): void {
  // Shrinks but never enlarges: a window 488 high gives (488 - 32) / 912 = 0.5, and from 944 on it
  // stays 1.
  const scale = Math.min(1, (innerHeight - MARGIN) / CASE_HEIGHT);
  document.documentElement.style.setProperty('--scale', String(scale));
}

function setOnline(online: boolean): void {
  // biome-ignore lint/suspicious/noDocumentCookie: it must be there before the next request.
  document.cookie = `${OFFLINE_COOKIE}=${online ? '' : 1}; path=/; max-age=${online ? 0 : 86_400}`;
  // Comes after the cookie, because watchers and page are told at once and may send requests in
  // reply.
  phone.setOnline(online);
}

function power(): void {
  if (phone.state.asleep) phone.wake();
  else phone.sleep({ suspended: element<HTMLInputElement>('suspend').checked });
}

/** Without a trace in the history: a started app has nothing to go back to. */
function openPage(address: string): void {
  frame.contentWindow!.location.replace(address);
}

function start(): void {
  // The engine and the state live outside the frame, so a new page resets neither. What change()
  // doesn't name below, such as online, asleep and playerScreen, carries over into the new start.
  phone.engine.stop();
  Faults.keepAlone(sessionStorage);
  phone.change({
    splash: true,
    splashFadeMs: 0,
    overlay: false,
    lightIcons: true,
    outside: '',
    exited: false,
  });
  openPage(START_PAGE);
}

function comeBack(): void {
  if (phone.state.exited) start();
  else phone.comeBack();
}

/** Forgets all that the browser keeps for the app, as an uninstalled app does. */
async function reinstall(): Promise<void> {
  // The app's page has to go, as a connection it holds open would block the deletion of its
  // database.
  openPage('about:blank');
  localStorage.clear();
  sessionStorage.clear();
  const databases = await indexedDB.databases();
  for (const { name } of databases) if (name) indexedDB.deleteDatabase(name);
  // The stores of keptValues are caches, which clearing the local storage doesn't touch.
  await Promise.all((await caches.keys()).map(name => caches.delete(name)));
  // The chosen build and the faults went with the two storages, so this select and the plugin list
  // are brought back in line.
  element<HTMLSelectElement>('build').value = 'newest';
  await fetch('/lumora/api/logout.php', { method: 'POST' }).catch(() => {});
  listPlugins();
  start();
}

/** The server keeps its mood when this page is loaded again. */
async function setWeather(change = ''): Promise<void> {
  // Without a change the query is empty and the call only reads. The select follows the answer,
  // and shows the empty choice when no rule has the API route.
  const answer = await fetch(`/dev/weather?${change}`);
  const { weather } = (await answer.json()) as { weather: { route: string; mode: string }[] };
  const rule = weather.find(({ route }) => route === API);
  element<HTMLSelectElement>('weather').value = rule?.mode ?? '';
}

async function setArchive(change = ''): Promise<void> {
  const { archive } = (await (await fetch(`/dev/updates?${change}`)).json()) as { archive: boolean };
  element<HTMLInputElement>('archive').checked = archive;
}

function listPlugins(): void {
  const faults = new Faults(sessionStorage);
  const rows = PLUGIN_NAMES.map(name => {
    const row = document.createElement('label');
    row.className = 'row';
    const input = document.createElement('input');
    input.type = 'checkbox';
    input.setAttribute('role', 'switch');
    // Any fault shows as off, also 'silent' or an error, though the switch itself only writes
    // 'missing'.
    input.checked = !faults.of(name);
    input.addEventListener('change', () => {
      // set() writes back the whole record, so it starts from a fresh read; the copy made for the
      // list could undo faults stored since.
      new Faults(sessionStorage).set([name], input.checked ? undefined : 'missing');
      start();
    });
    row.append(name, input);
    return row;
  });
  element('plugins').replaceChildren(...rows);
}

// What it shows

function show(): void {
  const { state, engine } = phone;
  const screen = element('screen');
  screen.classList.toggle('is-overlay', state.overlay);
  // Dark icons suit only the app's own page, so they give way while the screen is off or something
  // else is in front.
  const covered = state.asleep || state.outside !== '';
  screen.classList.toggle('is-dark-icons', state.overlay && !state.lightIcons && !covered);
  screen.classList.toggle('is-splash', state.splash);
  screen.classList.toggle('is-outside', state.outside !== '');
  screen.classList.toggle('is-asleep', state.asleep);
  screen.style.setProperty('--fade', `${state.splashFadeMs}ms`);
  element('outside-what').textContent = state.outside;
  // Setting checked from code fires no change event, so the switches don't call back into the
  // phone.
  element<HTMLInputElement>('offline').checked = !state.online;
  element<HTMLInputElement>('asleep').checked = state.asleep;
  element<HTMLInputElement>('player-screen').checked = state.playerScreen;
  element('status-offline').hidden = state.online;
  element('status-wifi').toggleAttribute('hidden', !state.online);

  const { chrome } = engine;
  const sound = engine.state();
  element('status-sound').hidden = !sound.isPlaying;
  element('lock-card').hidden = !sound.trackId;
  element('lock-title').textContent = chrome.title ?? '';
  element('lock-artist').textContent = chrome.artist ?? '';
  const cover = standIn(chrome.coverUrl ?? '');
  const picture = element<HTMLImageElement>('lock-cover');
  // Compares the attribute as written, since the src property would return a resolved address. An
  // unchanged cover isn't loaded again on every change of state.
  if (picture.getAttribute('src') !== cover) picture.setAttribute('src', cover);
  element('lock-play-icon').className = `lmr-i lmr-i-${sound.isPlaying ? 'pause' : 'play'}`;
  element('lock-heart-icon').className = `lmr-i lmr-i-heart${chrome.favorited ? '-on' : ''}`;
}

function tick(): void {
  const time = new Date().toLocaleTimeString('en-GB', { hour: '2-digit', minute: '2-digit' });
  for (const clock of document.querySelectorAll('[data-clock]')) clock.textContent = time;
  const { currentTime, duration } = phone.engine.state();
  // Without a known duration the bar stays at 0 instead of dividing by zero; 45 of 180 gives 25%.
  element('lock-progress').style.width = `${duration ? (100 * currentTime) / duration : 0}%`;
}

for (const id of ['power', 'wake']) onClick(id, power);
onClick('back', () => (phone.state.outside ? comeBack() : shell()?.back()));
onClick('home', () => phone.leave('The home screen'));
onClick('return', comeBack);
onClick('restart', start);
onClick('reinstall', reinstall);
onClick('lock-prev', () => phone.engine.skip('prev'));
onClick('lock-play', () => phone.engine.toggle());
onClick('lock-next', () => phone.engine.skip('next'));
onClick('lock-heart', () => phone.engine.favorite());
bindSwitch('offline', off => setOnline(!off));
// power() goes by the phone's state and ignores the switch's value; both agree because show()
// keeps the switch in step.
bindSwitch('asleep', power);
bindSwitch('player-screen', playerScreen => {
  phone.change({ playerScreen });
  start();
});
bindSwitch('archive', on => void setArchive(`archive=${on}`));
const build = element<HTMLSelectElement>('build');
build.value = localStorage.getItem(SHELL_KEY) ?? 'newest';
build.addEventListener('change', () => {
  localStorage.setItem(SHELL_KEY, build.value);
  start();
});
const weather = element<HTMLSelectElement>('weather');
weather.addEventListener('change', () =>
  setWeather(weather.value ? `route=${API}&mode=${weather.value}` : `clear=${API}`),
);

window.addEventListener('resize', fitWindow);
// The cookie would otherwise outlive this page and keep the app without answers for up to a day.
window.addEventListener('pagehide', () => setOnline(true));
phone.watch(show);
setInterval(tick, 250);
const night = matchMedia('(prefers-color-scheme: dark)');
const followNight = () => {
  document.documentElement.dataset['theme'] = night.matches ? 'dark' : 'light';
};
night.addEventListener('change', followNight);

followNight();
void setWeather();
void setArchive();
// The phone begins online, so this changes no state; it removes a cookie left by an earlier page.
setOnline(true);
fitWindow();
tick();
listPlugins();
// Comes last, when the watcher is in place: the change() in it has show() draw the state.
start();
