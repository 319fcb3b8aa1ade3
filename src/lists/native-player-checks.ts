import { createChecks } from '../native-player/accept/checks';
import { keyPlaces } from '../native-player/accept/key-places';

window.LumoraNativePlayerAccept = { create: createChecks };
window.LmrRepairDanRound = keyPlaces;
