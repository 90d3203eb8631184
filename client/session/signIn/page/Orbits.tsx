import { classNames } from "../../../look/classNames.ts";
import aliya from "./people/aliya.svg";
import anna from "./people/anna.svg";
import denis from "./people/denis.svg";
import ilya from "./people/ilya.svg";
import marina from "./people/marina.svg";
import olga from "./people/olga.svg";
import pavel from "./people/pavel.svg";
import sergey from "./people/sergey.svg";
import timur from "./people/timur.svg";
import viktor from "./people/viktor.svg";
import "./Orbits.css";

/** In pixels from the middle of the window. */
const PEOPLE = [
  { face: marina, x: -372, y: -118, size: 76 },
  { face: aliya, x: -560, y: -30, size: 60 },
  { face: timur, x: -420, y: 128, size: 56 },
  { face: olga, x: -520, y: -246, size: 48 },
  { face: denis, x: -584, y: 214, size: 44 },
  { face: sergey, x: 376, y: -150, size: 60 },
  { face: anna, x: 428, y: 92, size: 76 },
  { face: ilya, x: 536, y: -262, size: 44 },
  { face: viktor, x: 580, y: -48, size: 56 },
  { face: pavel, x: 566, y: 236, size: 48 },
];

/** Those further out than this leave first when the window narrows. */
const NEAR_X = 450;

/** Drawn people around the sign-in card: the company that waits inside. */
export function Orbits() {
  return (
    <div className="orbits" aria-hidden>
      {PEOPLE.map(({ face, x, y, size }) => (
        <img
          key={face}
          className={classNames("orbitPerson", Math.abs(x) > NEAR_X && "orbitFar")}
          style={{ left: x, top: y }}
          src={face}
          alt=""
          width={size}
          height={size}
        />
      ))}
      <span className="orbitWord orbitWord-own" style={{ left: -322, top: -186 }}>
        Доброе утро!
      </span>
      <span className="orbitWord" style={{ left: 366, top: 28 }}>
        Я на связи
      </span>
    </div>
  );
}
