import { buildSetting } from "../../../core/config/buildSettings.ts";

const OPERATOR = {
  name: buildSetting("OPERATOR_LEGAL_NAME"),
  address: buildSetting("OPERATOR_LEGAL_ADDRESS"),
  taxpayerNumber: buildSetting("OPERATOR_INN"),
  registrationCode: buildSetting("OPERATOR_KPP"),
  webHost: buildSetting("OPERATOR_WEB_HOST"),
};

/** The host names, separated by commas, under which the public web app serves its offer. */
const PUBLIC_WEB_HOSTS = buildSetting("PUBLIC_WEB_HOSTS").match(/[^\s,]+/g) ?? [];

/** The operator's legal details stand only on the operator's own hosts, never on an organisation's server. */
export function OperatorFooter() {
  const { name, address, taxpayerNumber, registrationCode, webHost } = OPERATOR;
  const onOwnHost = location.hostname === "localhost" || location.hostname === webHost;
  const details = [
    name,
    address && `Юридический адрес: ${address}`,
    taxpayerNumber && `ИНН ${taxpayerNumber}`,
    registrationCode && `КПП ${registrationCode}`,
  ].filter(Boolean);
  return (
    <>
      {onOwnHost && details.length > 0 && (
        <section aria-label="Информация об организации">{details.join(" · ")}</section>
      )}
      {PUBLIC_WEB_HOSTS.some((host) => host === location.hostname) && (
        <a className="textButton" href="./velmo-oferta.docx" download>
          Оферта
        </a>
      )}
    </>
  );
}
