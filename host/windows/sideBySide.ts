import { type BrowserWindow, type Rectangle, screen } from "electron";

const NARROWEST = 500;
/** Room for the frame that some window managers draw outside the bounds. */
const MARGIN = { x: 8, y: 32 };

/** The column that a seat such as "2/3" gets. Where the screen is too narrow for all, they overlap evenly. */
function seatBounds(seat: string, area: Rectangle): Rectangle | null {
  const [place = 0, seats = 0] = seat.split("/").map(Number);
  if (!(seats > 1 && place >= 1 && place <= seats)) return null;
  const column = Math.max(Math.floor(area.width / seats), NARROWEST);
  return {
    x: area.x + Math.floor(((area.width - column) * (place - 1)) / (seats - 1)) + MARGIN.x,
    y: area.y + MARGIN.y,
    width: column - 2 * MARGIN.x,
    height: area.height - 2 * MARGIN.y,
  };
}

/** People who try the messenger on one screen have to see each other's windows. */
export function takeSeat(window: BrowserWindow, seat: string): void {
  const bounds = seatBounds(seat, screen.getPrimaryDisplay().workArea);
  if (!bounds) return;
  window.setMinimumSize(NARROWEST - 2 * MARGIN.x, Math.min(bounds.height, NARROWEST));
  window.setBounds(bounds);
}
