import type { ReactNode } from "react";
import { buildSetting } from "../../../core/config/buildSettings.ts";
import { BrandMark } from "../../../look/brand/BrandMark.tsx";
import { KeyGlyph, MobileGlyph, PersonGlyph } from "../../../look/icons/glyphs.ts";
import type { SignInStep } from "../../sessionState.ts";
import { Orbits } from "./Orbits.tsx";
import "./SignInLayout.css";

interface SignInLayoutProps {
  step: SignInStep;
  downloads?: ReactNode;
  footer?: ReactNode;
  /** The card's content. */
  children: ReactNode;
}

const PUBLIC_SITE_URL = buildSetting("PUBLIC_SITE_URL");

export function SignInLayout({ step, downloads, footer, children }: SignInLayoutProps) {
  const StepIcon = step === "phone" ? MobileGlyph : step === "profile" ? PersonGlyph : KeyGlyph;
  const about = PUBLIC_SITE_URL && (
    <a className="textButton" href={PUBLIC_SITE_URL} target="_blank" rel="noreferrer">
      О мессенджере
    </a>
  );
  return (
    <SignInPage backdrop={<Orbits />} headerEnd={about} footer={footer}>
      <section className="signInCard" aria-label="Вход в аккаунт">
        <span className="signInMark">
          <StepIcon />
        </span>
        {children}
      </section>
      {downloads}
    </SignInPage>
  );
}

interface SignInPageProps {
  backdrop?: ReactNode;
  headerEnd?: ReactNode;
  footer?: ReactNode;
  onLeave?(): void;
  children: ReactNode;
}

/** The ground, header and footer of the pages for those who are not signed in. */
export function SignInPage({ backdrop, headerEnd, footer, onLeave, children }: SignInPageProps) {
  return (
    <div className="signIn canvas">
      {backdrop}
      <div className="signInScroller">
        <header className="signInHeader">
          <a className="brand" href="./" aria-label="Велмо Мессенджер — главная" onClick={onLeave}>
            <BrandMark />
            Велмо Мессенджер
          </a>
          {headerEnd}
        </header>
        <main className="signInContent">{children}</main>
        <footer className="signInFooter">{footer}</footer>
      </div>
    </div>
  );
}
